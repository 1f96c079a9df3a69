/** Takes what code reports. Both operations give the value back. */
export interface Reporter {
  log<T>(value: T): T
  warn<T>(value: T): T
  /** Settles when everything reported so far has left the page. */
  flush(): Promise<void>
}

export class ConsoleReporter implements Reporter {
  log<T>(value: T): T {
    globalThis.console?.debug(value)
    return value
  }

  warn<T>(value: T): T {
    globalThis.console?.warn(value)
    return value
  }

  async flush(): Promise<void> {}
}
