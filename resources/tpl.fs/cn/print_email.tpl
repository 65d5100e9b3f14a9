<!DOCTYPE html>
<html data-email-id="{{EMAIL_ID:h}}">
<head><meta charset="utf-8"><title>{{SUBJECT:h}}</title></head>
<body>
<h1 class="print-subject" dir="auto">{{SUBJECT:h}}</h1>
<table class="print-head">
<tr><th>发件人</th><td><bdi class="name">{{FROM:h}}</bdi><bdi class="address">{{FROM_EMAIL:h}}</bdi></td></tr>
<tr><th>收件人</th><td>{{#TO_ADDRESS}}<bdi class="name">{{NAME:h}}</bdi><bdi class="address">{{EMAIL:h}}</bdi>{{#TO_ADDRESS_separator}}, {{/TO_ADDRESS_separator}}{{/TO_ADDRESS}}</td></tr>
{{#CC_SECTION}}<tr><th>抄送</th><td>{{#CC_ADDRESS}}<bdi class="name">{{NAME:h}}</bdi><bdi class="address">{{EMAIL:h}}</bdi>{{#CC_ADDRESS_separator}}, {{/CC_ADDRESS_separator}}{{/CC_ADDRESS}}</td></tr>{{/CC_SECTION}}
<tr><th>日期</th><td>{{SENTDATE:h}}</td></tr>
</table>
<ul class="print-files">{{#FILE_LIST}}<li data-id="{{FILE_ID:h}}" data-type="{{EXT_ICON:h}}">{{FILE_NAME:h}}</li>{{/FILE_LIST}}</ul>
{{#CALENDAR}}<div class="print-meeting"></div>{{/CALENDAR}}
<div class="print-body" dir="auto"{{#CONTENT_LOADING}} data-loading="正在获取邮件正文…"{{/CONTENT_LOADING}}>{{CONTENT}}</div>
</body>
</html>
