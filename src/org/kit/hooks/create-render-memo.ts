export type RenderMemo = <T>(renderToken: unknown, factory: () => T, dependencies?: readonly unknown[]) => T

/**
 * Keeps one result per position of the call within a render, for code that can't call hooks. A new token marks a new
 * render.
 */
export function createRenderMemo(): RenderMemo {
  const kept: { result: unknown; dependencies?: readonly unknown[] }[] = []
  let token: unknown
  let position = 0
  return (renderToken, factory, dependencies) => {
    if (renderToken !== token) {
      token = renderToken
      position = 0
    }
    const place = position++
    const entry = kept[place]
    if (entry?.result && dependencies?.every((value, index) => Object.is(value, entry.dependencies?.[index]))) {
      return entry.result as any
    }
    const result = factory()
    kept[place] = { result, dependencies }
    return result
  }
}
