const MINUTE = 60_000
const BURST = 5

/** Lets five reports through at once and earns one more with every whole minute, so a failing loop floods nobody. */
export class ReportLimit {
  private tokens = BURST
  private anchor = Date.now()

  take(): boolean {
    const now = Date.now()
    const minutes = Math.max(0, Math.floor((now - this.anchor) / MINUTE))
    this.tokens = Math.min(BURST, this.tokens + minutes)
    this.anchor = Math.min(now, this.anchor + minutes * MINUTE)
    if (this.tokens < 1) return false
    this.tokens -= 1
    return true
  }
}
