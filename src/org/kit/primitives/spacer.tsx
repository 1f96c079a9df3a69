/** Empty room: so many pixels high, or wide when `horizontal`. */
export function Spacer({ size = 1, horizontal = false }: { size?: number; horizontal?: boolean }) {
  return <div style={{ [horizontal ? "width" : "height"]: size, flexShrink: 0 }} />
}
