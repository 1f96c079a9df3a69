// Loaded before a program that must not outlive the command that started it, however that command ends.
process.on("disconnect", () => process.kill(process.pid, "SIGTERM"))
// The open channel alone must not keep the program running.
process.channel?.unref()
