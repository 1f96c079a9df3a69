export { type FormattingControl, FormattingControls, formatControl, tooltipWithKeys } from "./formatting-controls"
export * from "./toggle-in-content"
export * from "./toggle-on-items"
