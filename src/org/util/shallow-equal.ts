/** Both records have the same keys with identical values. */
export function shallowEqual(a: object, b: object): boolean {
  const keys = Object.keys(a)
  return (
    keys.length === Object.keys(b).length &&
    keys.every(key => Object.hasOwn(b, key) && Object.is((a as any)[key], (b as any)[key]))
  )
}
