interface Box {
  width: number
  height: number
}

/** A width and a height in pixels. It never changes. */
export class Size {
  constructor(
    readonly w: number,
    readonly h: number,
  ) {}

  static from(rect: Box): Size
  static from(rect?: Box | null): Size | undefined
  static from(rect?: Box | null): Size | undefined {
    return rect ? new Size(rect.width, rect.height) : undefined
  }

  /** The natural size of a picture. Fails when the picture can't be loaded. */
  static async ofImageAt(address: string): Promise<Size> {
    const image = new Image()
    await new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = () => reject(new Error(`No picture at ${address.slice(0, 200)}`))
      image.src = address
    })
    return new Size(image.naturalWidth, image.naturalHeight)
  }

  get width(): number {
    return this.w
  }

  get height(): number {
    return this.h
  }

  get portrait(): boolean {
    return this.h > this.w
  }

  get aspect(): number {
    return this.w / this.h
  }

  /** Scaled down to fit into a box, never up. A side that is missing or 0 sets no limit. */
  fit({ width, height }: Partial<Box>): Size {
    let [w, h] = [this.w, this.h]
    if (width && width < w) [w, h] = [width, width / this.aspect]
    if (height && height < h) [w, h] = [height * this.aspect, height]
    return new Size(w, h)
  }

  /** Larger both ways. */
  bigger(box: Box): boolean {
    return this.w > box.width && this.h > box.height
  }

  widerOrEq(box: Pick<Box, "width">): boolean {
    return this.w >= box.width
  }

  /** Each side rounded up to a multiple of the step. */
  ceil(step: number): Size {
    return new Size(Math.ceil(this.w / step) * step, Math.ceil(this.h / step) * step)
  }

  toString(): string {
    return `${this.w}x${this.h}`
  }
}
