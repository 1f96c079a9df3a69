import { withoutTokens } from "../util/link-token"

/** A log line whose JSON is made only when somebody reads it: every change writes one. */
export class LogLine {
  constructor(
    readonly text: string,
    readonly value: unknown,
  ) {}

  toString(): string {
    return withoutTokens(this.text + JSON.stringify(this.value))
  }
}
