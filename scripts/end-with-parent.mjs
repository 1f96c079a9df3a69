// Loaded before a program that must not outlive the command that started it, however that command ends. The query may
// name another signal, for a program that takes its time after this one.
process.on("disconnect", () => process.kill(process.pid, new URL(import.meta.url).search.slice(1) || "SIGTERM"))
// The open channel alone must not keep the program running.
process.channel?.unref()
