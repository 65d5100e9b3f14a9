<!DOCTYPE html>
<html data-email-id="{{EMAIL_ID:h}}">
<head><meta charset="utf-8"><title>{{SUBJECT:h}}</title></head>
<body>
<h1 class="print-subject" dir="auto">{{SUBJECT:h}}</h1>
<table class="print-head">
<tr><th>From</th><td>{{FROM:h}} &lt;{{FROM_EMAIL:h}}&gt;</td></tr>
<tr><th>To</th><td>{{#TO_ADDRESS}}{{NAME:h}} &lt;{{EMAIL:h}}&gt;{{#TO_ADDRESS_separator}}, {{/TO_ADDRESS_separator}}{{/TO_ADDRESS}}</td></tr>
{{#CC_SECTION}}<tr><th>Cc</th><td>{{#CC_ADDRESS}}{{NAME:h}} &lt;{{EMAIL:h}}&gt;{{#CC_ADDRESS_separator}}, {{/CC_ADDRESS_separator}}{{/CC_ADDRESS}}</td></tr>{{/CC_SECTION}}
<tr><th>Date</th><td>{{SENTDATE:h}}</td></tr>
{{#LABEL_SECTION}}<tr><th>Folders</th><td>{{#LABEL_SECTION_ITEM}}{{LABEL:h}}{{#LABEL_SECTION_ITEM_separator}}, {{/LABEL_SECTION_ITEM_separator}}{{/LABEL_SECTION_ITEM}}</td></tr>{{/LABEL_SECTION}}
</table>
{{#CALENDAR}}<div class="print-meeting"></div>{{/CALENDAR}}
<div class="print-body" dir="auto"{{#CONTENT_LOADING}} data-loading="The text of this mail is being fetched…"{{/CONTENT_LOADING}}>{{CONTENT}}</div>
<ul class="print-files">{{#FILE_LIST}}<li data-id="{{FILE_ID:h}}" data-type="{{EXT_ICON:h}}">{{FILE_NAME:h}}</li>{{/FILE_LIST}}</ul>
</body>
</html>
