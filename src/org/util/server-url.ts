import { pageGlobals } from "../platform/page-globals"

/** The one place where a path of the service becomes a full address. */
export class ServerUrl {
  /** Replaceable. The page talks to its own origin, whatever serves it; without a page there is only the path. */
  static builder = {
    build: (path: string) => `${globalThis.location?.origin ?? ""}${path.startsWith("/") ? "" : "/"}${path}`,
  }

  constructor(readonly relative = "") {}

  get full(): string {
    return ServerUrl.builder.build(this.relative)
  }

  static expand(path: string): string {
    return new ServerUrl(path).full
  }

  /** The address of a path for other programs and other people: the desktop window's own origin means nothing to them. */
  static forOthers(path: string): string {
    return pageGlobals.PUBLIC_URL ? pageGlobals.PUBLIC_URL + path : ServerUrl.expand(path)
  }

  static get root(): string {
    return ServerUrl.expand("")
  }
}
