import type { HostMessenger } from "./channels"

/**
 * The page's half of push messages: shows them as notifications of the system. Part of the bridge, and may run there as
 * text: it may use nothing from outside.
 */
export function startPushReceiver(host: HostMessenger, senderId: string) {
  host.on("push-started", () => console.log("service successfully started"))
  host.on("push-error", (_, error) => console.log("notification error", error))
  host.on("push-token-updated", () => console.log("token updated"))
  host.on("push-notification", (_, push) => {
    const { title = "", body } = push.notification ?? {}
    if (!body) return console.log("do something with the key/value pairs in the data", push.data)
    console.log("display notification", push)
    new Notification(title, { body }).onclick = () => console.log("Notification clicked")
  })
  host.send("push-start", senderId)
}
