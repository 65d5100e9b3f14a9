#!/usr/bin/python3
"""Reads the iCalendar or vCard text of a file with another program's library and prints what it found as JSON.

fields.py icalendar|vobject FILE
"""
import json
import sys

import icalendar
import vobject


def with_icalendar(text):
    event = next(part for part in icalendar.Calendar.from_ical(text).walk("VEVENT"))
    fields = {name: str(event[name]) for name in ("UID", "SUMMARY", "LOCATION", "DESCRIPTION", "ATTENDEE")}
    fields["CN"] = event["ATTENDEE"].params["CN"]
    fields["DTSTART"] = event.decoded("DTSTART").strftime("%Y%m%dT%H%M%S%z")
    return fields


def with_vobject(text):
    component = vobject.readOne(text)
    if component.name == "VCARD":
        name, address = component.n.value, component.adr.value
        return {
            "FN": component.fn.value, "NOTE": component.note.value, "TITLE": component.title.value,
            "family": name.family, "given": name.given, "street": address.street, "city": address.city,
            "company": component.org.value[0], "department": component.org.value[1], "BDAY": component.bday.value,
        }
    event = component.vevent
    fields = {name: getattr(event, name.lower()).value
              for name in ("UID", "SUMMARY", "LOCATION", "DESCRIPTION", "ATTENDEE")}
    fields["CN"] = event.attendee.params["CN"][0]
    fields["DTSTART"] = event.dtstart.value.strftime("%Y%m%dT%H%M%S%z")
    return fields


with open(sys.argv[2], newline="", encoding="utf-8") as file:
    print(json.dumps({"icalendar": with_icalendar, "vobject": with_vobject}[sys.argv[1]](file.read())))
