export {
  type FormattingControl,
  FormattingControls,
  tooltipWithKeys,
  tooltipWithLabel,
} from "./formatting-controls"
export * from "./toggle-on-items"
