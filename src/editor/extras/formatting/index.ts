export {
  type FormattingControl,
  FormattingControls,
  formatControl,
  tooltipWithKeys,
  tooltipWithLabel,
} from "./formatting-controls"
export * from "./toggle-on-items"
