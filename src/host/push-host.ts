import type { PushNotification } from "./channels"
import type { ShellWindow } from "./shell"

/** The connection to a cloud service for push messages. It keeps its own credentials. */
export interface PushReceiver {
  /** Registers this device, listens from then on, and gives the device's token. */
  start(senderId: string, events: PushEvents): Promise<string>
}

export interface PushEvents {
  tokenUpdated(token: string): void
  notification(notification: PushNotification): void
}

/**
 * The host's half of push messages. Gives the answer to the page's request to start them, which comes with every load of
 * the page: one connection serves all, or each message would show once more after every reload.
 */
export function attachPushReceiver(receiver: PushReceiver, window: Pick<ShellWindow, "post">) {
  let token: Promise<string> | undefined
  return async (senderId: string): Promise<void> => {
    try {
      token ??= receiver.start(senderId, {
        tokenUpdated(updated) {
          token = Promise.resolve(updated)
          window.post("push-token-updated", updated)
        },
        notification: notification => window.post("push-notification", notification),
      })
      window.post("push-started", await token)
    } catch (error) {
      token = undefined
      window.post("push-error", String(error))
    }
  }
}
