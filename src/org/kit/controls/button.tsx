/*
 * Draws a button, or a link with the same look when `href` is given. Button picks the colours of
 * its style from the theme, `lookOf` merges them with the props and the measures from `sizeOf`,
 * and `cssClass` turns the resulting record into a class name. Both elements share their
 * attributes and content, and differ mainly in how they are switched off.
 */
import type { ComponentType, CSSProperties, MouseEvent, PropsWithChildren, Ref } from "react"
import { platformFlags } from "../../platform/flags"
import { Spinner } from "../primitives/spinner"
import { COLOR_GRAY_5 } from "../style/colors"
import { cssClass } from "../style/css-class"
import { fingerRoom } from "../style/finger-room"
import { focusRing } from "../style/focus-ring"
import { fontSizes } from "../style/font-sizes"
import type { Style, StyleRecord } from "../style/style-record"
import type { Theme } from "../style/theme"
import { useTheme } from "../style/theme-context"
import { units } from "../style/units"
import { useIsInsideControl } from "./inside-control"

/**
 * `as const` keeps the literal numbers, so the type of the same name is 0 | 1 | 2. They are also
 * the keys of the record that `colorsOf` builds.
 */
export const ButtonStyle = { Standard: 0, Primary: 1, Secondary: 2 } as const
export type ButtonStyle = (typeof ButtonStyle)[keyof typeof ButtonStyle]

export interface ButtonProps {
  id?: string
  /** Without a type, a button inside a form submits it. */
  type?: "button" | "submit" | "reset"
  /** Makes it a link. */
  href?: string
  rel?: string
  target?: string
  onClick?: (event: MouseEvent<HTMLElement>) => void
  onMouseDown?: (event: MouseEvent<HTMLElement>) => void
  tabIndex?: number
  disabled?: boolean
  /** Shows a spinner in place of the label, at the same width, and takes no clicks. */
  loading?: boolean
  large?: boolean
  huge?: boolean
  buttonStyle?: ButtonStyle
  /** Replaces the whole look. */
  className?: string
  /** Further class names beside the look. */
  extraClassName?: string
  style?: Style
  hoverStyle?: Style
  /** Drawn after the label in the button's text colour, such as a shortcut. */
  additionalText?: ComponentType<{ style: CSSProperties }>
  /** What a screen reader says, where the label is only an icon. */
  "aria-label"?: string
  /** The chosen one of several. */
  "aria-current"?: boolean
  /** Takes the focus when its dialog opens. */
  "data-autofocus"?: boolean
  ref?: Ref<HTMLElement>
}

export function Button(props: PropsWithChildren<ButtonProps>) {
  const { href, disabled = false, loading = false, tabIndex = 0, buttonStyle = ButtonStyle.Standard } = props
  const { additionalText: AdditionalText, children, ref } = props
  const theme = useTheme()
  // When this is true the tab key passes over the button, whatever `tabIndex` the caller gave.
  const isFace = useIsInsideControl()
  const colors = colorsOf(theme)[buttonStyle]
  const off = disabled || loading
  // A function, so that no class is made when `className` replaces the look. `extraClassName` is
  // part of this call and is then left out as well.
  const look = () => cssClass(lookOf(props, colors, theme), props.extraClassName)
  const element = {
    id: props.id,
    onMouseDown: props.onMouseDown,
    tabIndex: isFace ? -1 : tabIndex,
    className: props.className ?? look(),
    "aria-label": props["aria-label"],
    "aria-current": props["aria-current"] || undefined,
    "aria-busy": loading || undefined,
    "data-autofocus": props["data-autofocus"],
  }
  // The label is hidden but still laid out, which keeps the width while loading. The spinner is 24
  // px across, so margins of -12 centre it on the 50% point.
  const content = (
    <>
      <span style={loading ? { visibility: "hidden" } : undefined}>{children}</span>
      {loading && (
        <Spinner
          size={24}
          color="#fff"
          style={{ position: "absolute", left: "50%", top: "50%", marginLeft: -12, marginTop: -12 }}
        />
      )}
      {AdditionalText && <AdditionalText style={{ color: colors.text }} />}
    </>
  )
  // Only a missing `href` makes a button; an empty string still makes a link.
  if (href === undefined) {
    return (
      <button {...element} ref={ref as Ref<HTMLButtonElement>} type={props.type} disabled={off} onClick={props.onClick}>
        {content}
      </button>
    )
  }
  // A link has no `disabled` attribute. `aria-disabled` tells of the state, and cancelling the
  // click stops the navigation, with `props.onClick` not called.
  return (
    <a
      {...element}
      ref={ref as Ref<HTMLAnchorElement>}
      href={href}
      rel={props.rel}
      target={props.target}
      aria-disabled={off || undefined}
      onClick={event => (off ? event.preventDefault() : props.onClick?.(event))}
    >
      {content}
    </a>
  )
}

interface Colors {
  ground: string
  hover: string
  text: string
}

/**
 * The Record type demands an entry for each style, so a new one without colours doesn't compile.
 */
const colorsOf = (theme: Theme): Record<ButtonStyle, Colors> => ({
  [ButtonStyle.Standard]: { ground: theme.buttonColor, hover: theme.buttonHoverColor, text: theme.buttonTextColor },
  [ButtonStyle.Primary]: {
    ground: theme.buttonColorPrimary,
    hover: theme.buttonHoverColorPrimary,
    text: theme.buttonTextColorPrimary,
  },
  [ButtonStyle.Secondary]: {
    ground: theme.buttonColorSecondary,
    hover: theme.buttonHoverColorSecondary,
    text: theme.buttonTextColorSecondary,
  },
})

function lookOf(props: ButtonProps, colors: Colors, theme: Theme): StyleRecord {
  const { mobileLayout } = platformFlags
  const { href, loading, disabled, buttonStyle, hoverStyle, style } = props
  // Shared by focus and hover, so `hoverStyle` shows on a focused button too. Being last, it wins
  // over the loading background.
  const active = {
    textDecoration: "none",
    background: loading ? theme.buttonColorLoading : colors.hover,
    ...hoverStyle,
  }
  // Later entries win, so the order matters: `style` stands last and can override whatever comes
  // before it. Hover is left out while loading or disabled and in the mobile layout. A button that
  // is both loading and disabled is not dimmed.
  return {
    display: "inline-block",
    position: "relative",
    boxSizing: "border-box",
    marginLeft: 0,
    border: "none",
    outline: "none",
    appearance: "none",
    fontFamily: "inherit",
    fontWeight: 500,
    textAlign: "center",
    textDecoration: "none",
    cursor: href === undefined ? "default" : "pointer",
    WebkitTapHighlightColor: "transparent",
    background: loading ? theme.buttonColorLoading : colors.ground,
    color: colors.text,
    ...sizeOf(props),
    ...(mobileLayout && buttonStyle === ButtonStyle.Secondary && { boxShadow: `inset 0 0 0 1px ${COLOR_GRAY_5}` }),
    "&:focus": active as StyleRecord,
    ...focusRing,
    ...fingerRoom,
    ...(!loading && !disabled && !mobileLayout && { "&:hover": active as StyleRecord }),
    ...(disabled && !loading && { opacity: 0.5 }),
    ...(style as StyleRecord),
  }
}

/**
 * `huge` wins over `large` and over the mobile layout.
 */
function sizeOf({ huge, large }: ButtonProps): StyleRecord {
  if (huge) return { borderRadius: units(5), padding: `${units(1)}px ${units(4)}px`, fontSize: fontSizes.xl2 }
  const roomy = large || platformFlags.mobileLayout
  // The radius is half the height of a one-line label: 16 + 2 * 4 = 24 gives 12, and 16 + 2 * 10 =
  // 36 gives 18, so the ends are round. Change padding, line height and radius together. The
  // mobile layout takes the roomy shape but keeps the text at 12 unless `large` is set.
  return {
    borderRadius: roomy ? 18 : 12,
    padding: roomy ? "10px 18px" : "4px 12px",
    fontSize: large ? 15 : 12,
    lineHeight: "16px",
  }
}
