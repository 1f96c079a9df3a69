export interface Sample {
  name: string
  /** Milliseconds, one a run. */
  runs: number[]
  /** The part of each run that scripts took. */
  script?: number[]
  /** The same on the bare page, or whatever the figure is held against. */
  floor?: number[]
  most?: number
  unit?: string
}

const sorted = (numbers: number[]) => [...numbers].sort((a, b) => a - b)
export const median = (numbers: number[]) => sorted(numbers)[Math.floor(numbers.length / 2)] ?? Number.NaN
const percentile95 = (numbers: number[]) => sorted(numbers)[Math.floor(numbers.length * 0.95)] ?? Number.NaN

/** Prints medians, 95th percentiles and ratios. Trust the ratios: both sides ran on the same machine just now. */
export function printTable(title: string, samples: Sample[]): void {
  const rows = samples.map(({ name, runs, script, floor, most, unit = "ms" }) => {
    const ratio = floor ? median(runs) / median(floor) : undefined
    const value = ratio ?? median(runs)
    return [
      name,
      `${median(runs).toFixed(2)} ${unit}`,
      `${percentile95(runs).toFixed(2)} ${unit}`,
      script ? `${median(script).toFixed(2)} ${unit}` : "",
      floor ? `${median(floor).toFixed(2)} ${unit}` : "",
      ratio === undefined ? "" : `${ratio.toFixed(2)} ×`,
      most === undefined ? "" : `${value <= most ? "✓" : "✗"} ${most}${ratio === undefined ? ` ${unit}` : " ×"}`,
    ]
  })
  const head = ["", "median", "95th", "script", "floor", "ratio", "at most"]
  const widths = head.map((cell, column) => Math.max(cell.length, ...rows.map(row => row[column]!.length)))
  const line = (row: string[]) => row.map((cell, column) => cell.padEnd(widths[column]!)).join("  ")
  console.log(`\n${title}\n${line(head)}\n${rows.map(line).join("\n")}`)
}
