export { type FormattingControl, FormattingControls, formatControl, tooltipWithKeys } from "./formatting-controls"
export * from "./toggle-on-items"
