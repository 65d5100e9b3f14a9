<div data-email-id="{{EMAIL_ID:h}}" data-meeting-id="{{MEETING_ID:h}}">
{{#METHOD_SECTION_CANCEL}}<p><b>This meeting has been cancelled.</b></p>{{/METHOD_SECTION_CANCEL}}
{{#EVENT}}
<table class="print-head">
<tr><th>Meeting</th><td dir="auto">{{TOPIC:h}}</td></tr>
<tr><th>Time</th><td>{{START_TIME:h}} – {{END_TIME:h}}</td></tr>
{{#PLACE}}<tr><th>Place</th><td dir="auto">{{ADDRESS:h}}</td></tr>{{/PLACE}}
<tr><th>Organizer</th><td>{{#FROM_SECTION}}{{USER_NICK:h}}{{/FROM_SECTION}}</td></tr>
<tr><th>Attendees</th><td>{{#TO_SECTION}}<div>{{USER_NICK:h}} <small>{{USER_RESPONSE:h}}</small></div>{{/TO_SECTION}}</td></tr>
{{#NOTES}}<tr><th>Notes</th><td dir="auto">{{SUMMARY}}</td></tr>{{/NOTES}}
</table>
{{/EVENT}}
</div>
