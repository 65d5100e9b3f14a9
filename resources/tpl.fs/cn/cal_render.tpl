<div data-email-id="{{EMAIL_ID:h}}" data-meeting-id="{{MEETING_ID:h}}">
{{#METHOD_SECTION_CANCEL}}<p><b>此会议已取消。</b></p>{{/METHOD_SECTION_CANCEL}}
{{#EVENT}}
<table class="print-head">
<tr><th>会议</th><td dir="auto">{{TOPIC:h}}</td></tr>
<tr><th>时间</th><td>{{START_TIME:h}} – {{END_TIME:h}}</td></tr>
{{#PLACE}}<tr><th>地点</th><td dir="auto">{{ADDRESS:h}}</td></tr>{{/PLACE}}
<tr><th>组织者</th><td>{{#FROM_SECTION}}{{USER_NICK:h}}{{/FROM_SECTION}}</td></tr>
<tr><th>参加者</th><td>{{#TO_SECTION}}<div>{{USER_NICK:h}} <small>{{USER_RESPONSE:h}}</small></div>{{/TO_SECTION}}</td></tr>
{{#NOTES}}<tr><th>说明</th><td dir="auto">{{SUMMARY}}</td></tr>{{/NOTES}}
</table>
{{/EVENT}}
</div>
