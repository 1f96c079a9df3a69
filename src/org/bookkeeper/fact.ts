/** What every usage event carries unless its own data says otherwise. */
const shared: Record<string, unknown> = {}

export function shareFactFields(fields: Record<string, unknown>): void {
  Object.assign(shared, fields)
}

/** Something that the user did, named by its area and the event: "Sharing>Link: Disabled". */
export class Fact {
  readonly data: Record<string, unknown>

  constructor(
    readonly name: string,
    data: Record<string, unknown> = {},
  ) {
    this.data = { ...shared, ...data }
  }
}
