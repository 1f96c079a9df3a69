const statuses = {
  /** For refusals whose body holds a text that the user should read. */
  200: "refused",
  400: "bad_request",
  401: "not_logged_in",
  403: "forbidden",
  404: "not_found",
  413: "too_large",
  429: "slow_down",
  507: "disk_full",
} as const

/** Ends a request with one of the answers that every page knows. */
export class Refusal extends Error {
  constructor(
    readonly status: keyof typeof statuses,
    readonly body: object = { error: statuses[status] },
  ) {
    super(statuses[status])
  }
}
