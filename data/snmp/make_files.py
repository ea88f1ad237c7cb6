"""make_files.py ROOT_OID LIST ITEM_FILE MIB_FILE: writes the SNMP agent's item file and the engine's MIB."""
import sys
import textwrap
from pathlib import Path

OBJECTS, TRAPS = 1, 2  # the arcs below the root
LAST_UPDATED = "202612300000Z"


class Item:
    def __init__(self, line):
        number, name, self.source, values, self.trap_kind, self.description = (f.strip() for f in line.split("|"))
        self.number, self.name = int(number), "corvex" + name
        self.is_text = values == "text"
        self.states = [] if values in ("text", "number") else values.split()

    def traps(self):
        """Value, number, name and description of each."""
        if self.trap_kind == "any":
            return [("**any**", 10 * self.number, self.name + "Changed", f"{self.name} has been set.")]
        states = self.states if self.trap_kind == "each" else []
        return [(value, 10 * self.number + value, self.name + state[0].upper() + state[1:],
                 f"{self.name} is {state}({value}).") for value, state in enumerate(states)]


def element(name, content):
    return f"<{name}>{content}</{name}>"


def make_item_file(root, items):
    lines = [element("global", element("oid", f"{root}.{OBJECTS}") + element("trap_oid", f"{root}.{TRAPS}") +
                     element("trap_model", "flat"))]
    for item in items:
        internal = item.source.removeprefix("internal ")
        parts = [element("internal", internal) if internal != item.source else element("humanpath", item.source),
                 element("type", "string" if item.is_text else "integer"), element("devtitle", item.name),
                 element("oid", f"{item.number}.0")]
        parts += [element("trap", element("value", value) + element("id", number) + element("devtitle", name))
                  for value, number, name, _ in item.traps()]
        lines.append(element("item", "".join("\n  " + part for part in parts) + "\n"))
    return '<?xml version="1.0"?>\n' + "\n".join(lines) + "\n"


def definition(name, kind, clauses, description, place):
    text = textwrap.fill(f'"{description}"', 76, initial_indent=" " * 8, subsequent_indent=" " * 8)
    head = "".join(f"    {clause}\n" for clause in clauses)
    return f"{name} {kind}\n{head}    DESCRIPTION\n{text}\n    ::= {{ {place} }}\n"


def syntax_of(item):
    if item.is_text:
        return "SnmpAdminString"
    if not item.states:
        return "Integer32"
    return "INTEGER { " + ", ".join(f"{state}({value})" for value, state in enumerate(["unknown"] + item.states, -1)) + " }"


def make_mib(root, items):
    blocks = ["CORVEX-MIB DEFINITIONS ::= BEGIN\n",
              "IMPORTS\n    MODULE-IDENTITY, OBJECT-TYPE, NOTIFICATION-TYPE, Integer32, enterprises\n"
              "        FROM SNMPv2-SMI\n    SnmpAdminString\n        FROM SNMP-FRAMEWORK-MIB;\n",
              definition("corvex", "MODULE-IDENTITY",
                         [f'LAST-UPDATED "{LAST_UPDATED}"', 'ORGANIZATION "Corvex"', 'CONTACT-INFO "Corvex developers"'],
                         "State and alarms of the Corvex FM processor. A number that the unit does not have reads -1. "
                         "Whenever the agent connects to the engine, it sends the traps of all present values.",
                         "enterprises " + root.removeprefix("1.3.6.1.4.1.").replace(".", " ")),
              f"corvexObjects OBJECT IDENTIFIER ::= {{ corvex {OBJECTS} }}\n"
              f"corvexTraps OBJECT IDENTIFIER ::= {{ corvex {TRAPS} }}\n"
              "corvexNotifications OBJECT IDENTIFIER ::= { corvexTraps 0 }\n"]
    for item in items:
        blocks.append(definition(item.name, "OBJECT-TYPE",
                                 ["SYNTAX " + syntax_of(item), "MAX-ACCESS read-only", "STATUS current"],
                                 item.description, f"corvexObjects {item.number}"))
        blocks += [definition(name, "NOTIFICATION-TYPE", [f"OBJECTS {{ {item.name} }}", "STATUS current"], description,
                              f"corvexNotifications {number}") for _, number, name, description in item.traps()]
    return "\n".join(blocks + ["END\n"])


def main(root, list_file, item_file, mib_file):
    items = [Item(line) for line in Path(list_file).read_text().splitlines() if line and not line.startswith("#")]
    if len({item.number for item in items}) != len(items):
        sys.exit(f"{list_file}: a number stands there twice")
    Path(item_file).write_text(make_item_file(root, items))
    Path(mib_file).write_text(make_mib(root, items))


if __name__ == "__main__":
    main(*sys.argv[1:])
