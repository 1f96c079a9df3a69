/** Messages of the page to the desktop host, each with what travels on it. None has an answer. */
export interface PageMessages {
  /** The page has started and listens. */
  "app-started": []
  /** `{ type: "reload" }` reloads the window; other types are ignored. */
  "asynchronous-message": [action: { type: string }]
  "quit-and-install": []
  "open-developer-tools": []
  "always-on-top--true": []
  "always-on-top--false": []
  "download-string-as-file": [text: string, name: string]
  "push-start": [senderId: string]
}

/** Messages of the desktop host to the page. */
export interface HostMessages {
  log: [line: string]
  "app-version": [version: string]
  /** An update is downloaded and waits for "quit-and-install". */
  "show-new-version-message": []
  "push-started": [token: string]
  "push-error": [error: string]
  "push-token-updated": [token: string]
  "push-notification": [push: PushNotification]
}

/** A push message. One without a body is silent. */
export interface PushNotification {
  notification?: { title?: string; body?: string }
  data?: Record<string, unknown>
}

/** The page's global `hostMessenger`: there in the desktop window only. */
export interface HostMessenger {
  /** The window can be kept above all others. A browser's window cannot. */
  readonly canStayOnTop?: boolean
  send<Channel extends keyof PageMessages>(channel: Channel, ...data: PageMessages[Channel]): void
  on<Channel extends keyof HostMessages>(
    channel: Channel,
    handler: (event: unknown, ...data: HostMessages[Channel]) => void,
  ): void
}

/** The page's global `hostShell`: there in the desktop window only. */
export interface HostShell {
  /** Opens the address with the system's program for it. */
  openExternal(url: string): void
}

/** Carries `hostShell.openExternal` to the host. */
export const OPEN_EXTERNAL = "open-external"

/** Tells Electron's bridge script the sender of push messages. */
export const PUSH_SENDER_ARGUMENT = "--plorin-push-sender="
