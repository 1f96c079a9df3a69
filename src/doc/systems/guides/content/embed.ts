import { addAtOnce, closed, italic, setUp } from "./writing"

/** Five areas to start from. */
export default setUp(
  addAtOnce([
    closed("📥 Inbox", italic("Catch things here as they come, and drag them to their place later.")),
    closed("💼 Work #focus", closed("Projects", "The one that matters most #focus"), "To do", "Ideas", "Meeting notes"),
    closed("🏡 Life", italic("Everything that isn’t work."), "Chores", "Shopping lists", "To talk about #focus"),
    closed("📓 Journal", italic("One item a day, the newest on top.")),
    closed("🔗 Resources and links", italic("Paste an address and it becomes a link.")),
  ]),
)
