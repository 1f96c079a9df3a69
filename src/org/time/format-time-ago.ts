const units = [
  ["day", 86_400_000],
  ["hour", 3_600_000],
  ["minute", 60_000],
] as const

/** How long something is ago, in whole days, hours or minutes. */
export function formatTimeAgo(milliseconds: number): string {
  const [name, length] = units.find(([, unit]) => milliseconds >= unit) ?? []
  if (!length) return "just now"
  const count = Math.floor(milliseconds / length)
  return `${count} ${name}${count === 1 ? "" : "s"} ago`
}
