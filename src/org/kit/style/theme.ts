import { COLOR_GRAY_2, COLOR_GRAY_3, COLOR_GRAY_6, COLOR_GRAY_8, COLOR_GREEN_DARK, COLOR_SELECTION } from "./colors"
import { DARK_PALETTE, LIGHT_PALETTE, type Palette } from "./palettes"
import type { StyleRecord } from "./style-record"

/** Every colour that changes with the user's choice of look. */
export interface Theme extends ReturnType<typeof buildTheme> {
  /** The address of a picture fixed behind the page. */
  backgroundImage?: string
  /** The picture's source set by width. */
  backgroundImageSet?: string
  webkitScrollbarTrack?: StyleRecord
  webkitScrollbarThumbHover?: StyleRecord
}

export function buildTheme(palette: Palette = LIGHT_PALETTE) {
  const { gray1, gray2, gray3, gray4, gray5, gray6, gray7, gray8, sharing, accent, overlay } = palette
  return {
    ...palette,

    /** An expand arrow under the pointer, and that of heading and paragraph rows. */
    arrowColor: gray2,
    /** The window behind the page. */
    background: gray8,
    bulletColor: gray2,
    /** Behind the bullet of an item whose children are hidden. */
    bulletHalo: gray5,
    bulletHaloHovered: gray4,
    bulletHaloShared: sharing,

    buttonColor: gray6,
    buttonColorLoading: gray5,
    buttonColorPrimary: accent,
    buttonColorSecondary: "transparent",
    buttonHoverColor: gray5,
    /** Also links in names and notes, while the user keeps them apart from the text colour. */
    buttonHoverColorPrimary: "#4BADDF",
    buttonHoverColorSecondary: gray6,
    buttonTextColor: gray1,
    buttonTextColorPrimary: COLOR_GRAY_8,
    buttonTextColorSecondary: gray3,

    completedTextColor: gray4,
    defaultFontColor: gray1,

    dialogBackground: overlay,
    dialogBorder: gray5,
    dialogCloseButton: gray4,
    dialogCloseButtonActive: gray6,
    dialogCloseButtonHover: gray7,
    dialogLightTextColor: gray4,
    dialogTextColor: gray1,

    /** An expand arrow under the pointer. */
    expandButtonColor: gray1,
    /** An expand arrow shown without the pointer. */
    expandButtonColorLight: gray5,

    headerBackground: overlay,
    /** A whole border value. */
    headerBorder: `1px solid ${gray6}`,
    headerBreadcrumbCurrentColor: gray2,
    headerBreadcrumbHoverColor: gray2,
    headerFlyoutPopupTextColor: gray2,
    headerFlyoutPopupTextHoverColor: gray1,
    headerButtonBackgroundActive: gray5,
    headerButtonBackgroundHover: gray6,
    headerButtonColor: gray3,
    headerButtonColorDisabled: gray5,
    /** A button that shows that something is switched on. */
    headerButtonColorOn: accent,
    headerDarkTextColor: gray2,
    headerLightTextColor: gray4,
    headerSearchBoxBorder: gray5,
    headerTextColor: gray3,

    inputBackground: overlay,
    inputBorder: gray5,
    inputBorderFocused: accent,
    inputPlaceholderColor: gray3,
    inputPlaceholderColorFocused: gray4,
    inputTextColor: gray1,

    /** An item's menu button (three dots). */
    itemButtonColor: gray5,
    itemButtonActiveBackground: gray5,
    itemButtonHoverBackground: gray6,
    /** The guide line beside children, and row dividers. */
    lineColor: gray6,
    /** Links in names and notes, while the user gives them the text colour. */
    linkColor: gray3,

    /** The next start's loading screen. */
    loadingBackground: gray8,
    loadingForeground: gray5,

    menuBackground: overlay,
    menuBorder: gray5,
    menuLightTextColor: gray4,
    menuSelectedBackground: accent,
    menuSelectedTextColor: gray8,
    menuSeparator: gray6,
    menuTextColor: gray2,

    noteColor: gray3,
    selectionNoteColor: gray3,
    selectionNoteBackground: "rgba(193, 225, 242, 0.7)",

    /** The page that holds the outline. */
    pageBackground: gray8,
    /** A whole shadow value. */
    pageBoxShadow: "none",
    pageControlsActiveBackground: gray5,
    pageControlsColor: gray3,

    projectHighlightDark: gray6,
    searchMatchColor: "#ff9",
    /** The ground of a row that matches by something other than its text. */
    searchMetaMatchColor: "#ffd",
    selectionColor: COLOR_SELECTION,
    /** Selected rows while the window has no focus. */
    selectionColorBlurred: gray5,

    /** The window on the mobile layout while the page shrinks back behind an open sheet. */
    sheetBackground: gray5,
    sidebarBackground: overlay,
    /** A whole border value. */
    sidebarBorder: `1px solid ${gray6}`,
    sidebarLightTextColor: gray4,
    sidebarTextColor: gray2,
    swipeMenuBackground: gray7,

    tagBackgroundHover: gray6,
    tagColor: gray3,
    toggleOff: gray4,
    toggleOn: accent,

    searchHelperText: gray2,
    searchHelperSelectedText: gray2,
    searchHelperBackground: gray6,
    searchHelperSelectedBackground: sharing,
    searchMenuBackground: overlay,
    searchMenuSelectedBackground: accent,
    searchMenuText: gray2,
    searchMenuSubText: gray3,
    searchMenuSelectedText: DARK_PALETTE.gray1,

    /** A notice that brings no colour of its own. */
    noticeMessageBackground: COLOR_GREEN_DARK,
    warningBackground: "#ffa",
    warningText: "#0d6c80",

    webkitScrollbar: { width: 8, height: 8 } as StyleRecord,
    webkitScrollbarThumb: { backgroundColor: gray6, borderRadius: 4 } as StyleRecord,

    checkBoxBg: overlay,
    checkBoxBgHover: gray5,
    checkBoxBgCompete: gray5,
    checkBoxColor: DARK_PALETTE.gray8,
    checkBoxColorHover: DARK_PALETTE.gray8,
    checkBoxColorCompete: gray2,
  }
}

export function buildDarkTheme(palette: Palette = DARK_PALETTE): Theme {
  return {
    ...buildTheme(palette),
    headerFlyoutPopupTextColor: DARK_PALETTE.gray2,
    headerFlyoutPopupTextHoverColor: DARK_PALETTE.gray1,
    // The accent is made for white text on it, and is lost on a dark ground itself.
    headerButtonColorOn: palette === DARK_PALETTE ? "#4BADDF" : palette.gray1,
    menuSelectedTextColor: palette.gray1,
    searchMatchColor: "#069",
    searchMetaMatchColor: "#3B4354",
    selectionColor: "rgba(54, 102, 119, 0.9)",
    selectionNoteBackground: "rgba(54, 102, 119, 0.9)",
    selectionNoteColor: palette.gray1,
    selectionColorBlurred: COLOR_GRAY_2,
    sheetBackground: "#000",
    checkBoxBg: COLOR_GRAY_2,
    checkBoxBgCompete: COLOR_GRAY_2,
    checkBoxBgHover: COLOR_GRAY_3,
    checkBoxColor: COLOR_GRAY_6,
    checkBoxColorHover: COLOR_GRAY_6,
    checkBoxColorCompete: COLOR_GRAY_6,
  }
}
