/** At rest when it is nearer to its end than this, in pixels … */
const displacementThreshold = 0.5
/** … and slower than this, in pixels per second. */
const speedThreshold = 100

/** Moves a number towards its end value like a damped spring, frame by frame. */
export class Spring {
  private end: number
  private speed = 0
  private frame?: number
  private last = 0

  constructor(
    private value: number,
    private readonly config: { tension: number; friction: number },
    private readonly onChange: (value: number) => void,
  ) {
    this.end = value
  }

  /** Goes on from where a finger let go, at its speed in pixels per second. */
  jumpTo(value: number, speed: number): void {
    this.value = value
    this.speed = speed
  }

  setEndValue(end: number): void {
    this.end = end
    if (this.frame !== undefined) return
    this.last = performance.now()
    this.frame = requestAnimationFrame(this.step)
  }

  stop(): void {
    if (this.frame !== undefined) cancelAnimationFrame(this.frame)
    this.frame = undefined
  }

  private readonly step = () => {
    const { tension, friction } = this.config
    const now = performance.now()
    // After a stall the spring goes on from where it was instead of jumping past its end.
    let milliseconds = Math.min(64, Math.max(1, Math.round(now - this.last)))
    this.last = now
    while (milliseconds-- > 0) {
      this.speed += (tension * (this.end - this.value) - friction * this.speed) / 1000
      this.value += this.speed / 1000
    }
    const rests = Math.abs(this.end - this.value) < displacementThreshold && Math.abs(this.speed) < speedThreshold
    if (rests) {
      this.value = this.end
      this.speed = 0
    }
    this.frame = rests ? undefined : requestAnimationFrame(this.step)
    this.onChange(this.value)
  }
}
