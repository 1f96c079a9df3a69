export interface AddressBuilder {
  build(path: string): string
}

/** The one place where a path of the service becomes a full address. */
export class ServerUrl {
  /** Replaceable. The page talks to its own origin, whatever serves it; without a page there is only the path. */
  static builder: AddressBuilder = {
    build: path => `${globalThis.location?.origin ?? ""}${path.startsWith("/") ? "" : "/"}${path}`,
  }

  constructor(readonly relative = "") {}

  get full(): string {
    return ServerUrl.builder.build(this.relative)
  }

  static expand(path: string): string {
    return new ServerUrl(path).full
  }

  static get root(): string {
    return ServerUrl.expand("")
  }
}
