interface Request {
  id: string
  context?: string[]
}

/**
 * Gathers what is expanded and collapsed within one tick, so that "expand all" is one change. Collapsing wins over
 * expanding, whichever came first.
 */
export class SetExpandedQueue {
  private toExpand: Request[] = []
  private toCollapse: Request[] = []
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly flush: (toExpand: Request[], toCollapse: Request[]) => void) {}

  add(id: string, expanded: boolean, context?: string[]): void {
    ;(expanded ? this.toExpand : this.toCollapse).push({ id, context })
    this.timer ??= setTimeout(() => this.run(), 0)
  }

  private run() {
    const { toExpand, toCollapse } = this
    this.toExpand = []
    this.toCollapse = []
    this.timer = undefined
    this.flush(toExpand, toCollapse)
  }
}
