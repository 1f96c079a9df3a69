/*
 * Maps the program's icon names to pairs of SVG drawings from the Phosphor set. The `?raw` suffix
 * makes the bundler deliver each file's markup as a string, so the table holds text and not
 * addresses or components. Names ending in `Solid` come from either the bold or the fill folder,
 * the others from the regular one, except the two dots drawings, which are bold and serve as both
 * halves of their pairs. The table's keys differ from the set's file names in many places, as with
 * `cog` for the gear, and several keys share one drawing, such as `home` and `home-alt`.
 */
import arrowDownSolid from "@phosphor-icons/core/bold/arrow-down-bold.svg?raw"
import arrowLeftSolid from "@phosphor-icons/core/bold/arrow-left-bold.svg?raw"
import arrowLineLeftSolid from "@phosphor-icons/core/bold/arrow-line-left-bold.svg?raw"
import arrowLineRightSolid from "@phosphor-icons/core/bold/arrow-line-right-bold.svg?raw"
import arrowRightSolid from "@phosphor-icons/core/bold/arrow-right-bold.svg?raw"
import arrowSquareOutSolid from "@phosphor-icons/core/bold/arrow-square-out-bold.svg?raw"
import arrowUUpLeftSolid from "@phosphor-icons/core/bold/arrow-u-up-left-bold.svg?raw"
import arrowUUpRightSolid from "@phosphor-icons/core/bold/arrow-u-up-right-bold.svg?raw"
import arrowUpSolid from "@phosphor-icons/core/bold/arrow-up-bold.svg?raw"
import arrowsClockwiseSolid from "@phosphor-icons/core/bold/arrows-clockwise-bold.svg?raw"
import arrowsInSimpleSolid from "@phosphor-icons/core/bold/arrows-in-simple-bold.svg?raw"
import arrowsLeftRightSolid from "@phosphor-icons/core/bold/arrows-left-right-bold.svg?raw"
import arrowsOutSolid from "@phosphor-icons/core/bold/arrows-out-bold.svg?raw"
import arrowsOutSimpleSolid from "@phosphor-icons/core/bold/arrows-out-simple-bold.svg?raw"
import atSolid from "@phosphor-icons/core/bold/at-bold.svg?raw"
import caretDownSolid from "@phosphor-icons/core/bold/caret-down-bold.svg?raw"
import caretLeftSolid from "@phosphor-icons/core/bold/caret-left-bold.svg?raw"
import caretRightSolid from "@phosphor-icons/core/bold/caret-right-bold.svg?raw"
import caretUpSolid from "@phosphor-icons/core/bold/caret-up-bold.svg?raw"
import checkSolid from "@phosphor-icons/core/bold/check-bold.svg?raw"
import checksSolid from "@phosphor-icons/core/bold/checks-bold.svg?raw"
import clockCounterClockwiseSolid from "@phosphor-icons/core/bold/clock-counter-clockwise-bold.svg?raw"
import codeSolid from "@phosphor-icons/core/bold/code-bold.svg?raw"
import dotsThree from "@phosphor-icons/core/bold/dots-three-bold.svg?raw"
import dotsThreeVertical from "@phosphor-icons/core/bold/dots-three-vertical-bold.svg?raw"
import exportArrowSolid from "@phosphor-icons/core/bold/export-bold.svg?raw"
import globeSolid from "@phosphor-icons/core/bold/globe-bold.svg?raw"
import hashSolid from "@phosphor-icons/core/bold/hash-bold.svg?raw"
import linkSolid from "@phosphor-icons/core/bold/link-bold.svg?raw"
import listSolid from "@phosphor-icons/core/bold/list-bold.svg?raw"
import listBulletsSolid from "@phosphor-icons/core/bold/list-bullets-bold.svg?raw"
import listChecksSolid from "@phosphor-icons/core/bold/list-checks-bold.svg?raw"
import magnifyingGlassSolid from "@phosphor-icons/core/bold/magnifying-glass-bold.svg?raw"
import paragraphSolid from "@phosphor-icons/core/bold/paragraph-bold.svg?raw"
import plusSolid from "@phosphor-icons/core/bold/plus-bold.svg?raw"
import prohibitSolid from "@phosphor-icons/core/bold/prohibit-bold.svg?raw"
import signInSolid from "@phosphor-icons/core/bold/sign-in-bold.svg?raw"
import signOutSolid from "@phosphor-icons/core/bold/sign-out-bold.svg?raw"
import textAUnderlineSolid from "@phosphor-icons/core/bold/text-a-underline-bold.svg?raw"
import textAaSolid from "@phosphor-icons/core/bold/text-aa-bold.svg?raw"
import textBSolid from "@phosphor-icons/core/bold/text-b-bold.svg?raw"
import textHOneSolid from "@phosphor-icons/core/bold/text-h-one-bold.svg?raw"
import textHTwoSolid from "@phosphor-icons/core/bold/text-h-two-bold.svg?raw"
import textIndentSolid from "@phosphor-icons/core/bold/text-indent-bold.svg?raw"
import textItalicSolid from "@phosphor-icons/core/bold/text-italic-bold.svg?raw"
import textOutdentSolid from "@phosphor-icons/core/bold/text-outdent-bold.svg?raw"
import textStrikethroughSolid from "@phosphor-icons/core/bold/text-strikethrough-bold.svg?raw"
import textUnderlineSolid from "@phosphor-icons/core/bold/text-underline-bold.svg?raw"
import xSolid from "@phosphor-icons/core/bold/x-bold.svg?raw"
import bellSolid from "@phosphor-icons/core/fill/bell-fill.svg?raw"
import bellRingingSolid from "@phosphor-icons/core/fill/bell-ringing-fill.svg?raw"
import bugSolid from "@phosphor-icons/core/fill/bug-fill.svg?raw"
import calendarBlankSolid from "@phosphor-icons/core/fill/calendar-blank-fill.svg?raw"
import calendarCheckSolid from "@phosphor-icons/core/fill/calendar-check-fill.svg?raw"
import calendarDotsSolid from "@phosphor-icons/core/fill/calendar-dots-fill.svg?raw"
import cameraSolid from "@phosphor-icons/core/fill/camera-fill.svg?raw"
import chatCenteredTextSolid from "@phosphor-icons/core/fill/chat-centered-text-fill.svg?raw"
import chatCircleSolid from "@phosphor-icons/core/fill/chat-circle-fill.svg?raw"
import chatSolid from "@phosphor-icons/core/fill/chat-fill.svg?raw"
import chatTextSolid from "@phosphor-icons/core/fill/chat-text-fill.svg?raw"
import checkCircleSolid from "@phosphor-icons/core/fill/check-circle-fill.svg?raw"
import checkSquareSolid from "@phosphor-icons/core/fill/check-square-fill.svg?raw"
import circleSolid from "@phosphor-icons/core/fill/circle-fill.svg?raw"
import clockSolid from "@phosphor-icons/core/fill/clock-fill.svg?raw"
import columnsSolid from "@phosphor-icons/core/fill/columns-fill.svg?raw"
import copySolid from "@phosphor-icons/core/fill/copy-fill.svg?raw"
import diamondSolid from "@phosphor-icons/core/fill/diamond-fill.svg?raw"
import eyeSlashSolid from "@phosphor-icons/core/fill/eye-slash-fill.svg?raw"
import fileSolid from "@phosphor-icons/core/fill/file-fill.svg?raw"
import gearSolid from "@phosphor-icons/core/fill/gear-fill.svg?raw"
import highlighterSolid from "@phosphor-icons/core/fill/highlighter-fill.svg?raw"
import houseSolid from "@phosphor-icons/core/fill/house-fill.svg?raw"
import imageSolid from "@phosphor-icons/core/fill/image-fill.svg?raw"
import infoSolid from "@phosphor-icons/core/fill/info-fill.svg?raw"
import keyboardSolid from "@phosphor-icons/core/fill/keyboard-fill.svg?raw"
import lockSolid from "@phosphor-icons/core/fill/lock-fill.svg?raw"
import mapPinSolid from "@phosphor-icons/core/fill/map-pin-fill.svg?raw"
import paintBrushSolid from "@phosphor-icons/core/fill/paint-brush-fill.svg?raw"
import penSolid from "@phosphor-icons/core/fill/pen-fill.svg?raw"
import pencilSimpleSolid from "@phosphor-icons/core/fill/pencil-simple-fill.svg?raw"
import printerSolid from "@phosphor-icons/core/fill/printer-fill.svg?raw"
import pushPinSolid from "@phosphor-icons/core/fill/push-pin-fill.svg?raw"
import puzzlePieceSolid from "@phosphor-icons/core/fill/puzzle-piece-fill.svg?raw"
import questionSolid from "@phosphor-icons/core/fill/question-fill.svg?raw"
import shareFatSolid from "@phosphor-icons/core/fill/share-fat-fill.svg?raw"
import sparkleSolid from "@phosphor-icons/core/fill/sparkle-fill.svg?raw"
import squareSolid from "@phosphor-icons/core/fill/square-fill.svg?raw"
import squaresFourSolid from "@phosphor-icons/core/fill/squares-four-fill.svg?raw"
import starSolid from "@phosphor-icons/core/fill/star-fill.svg?raw"
import tagSolid from "@phosphor-icons/core/fill/tag-fill.svg?raw"
import trashSolid from "@phosphor-icons/core/fill/trash-fill.svg?raw"
import trayArrowDownSolid from "@phosphor-icons/core/fill/tray-arrow-down-fill.svg?raw"
import trayArrowUpSolid from "@phosphor-icons/core/fill/tray-arrow-up-fill.svg?raw"
import twitterLogoSolid from "@phosphor-icons/core/fill/twitter-logo-fill.svg?raw"
import userSolid from "@phosphor-icons/core/fill/user-fill.svg?raw"
import userPlusSolid from "@phosphor-icons/core/fill/user-plus-fill.svg?raw"
import usersSolid from "@phosphor-icons/core/fill/users-fill.svg?raw"
import usersThreeSolid from "@phosphor-icons/core/fill/users-three-fill.svg?raw"
import videoCameraSolid from "@phosphor-icons/core/fill/video-camera-fill.svg?raw"
import warningCircleSolid from "@phosphor-icons/core/fill/warning-circle-fill.svg?raw"
import warningSolid from "@phosphor-icons/core/fill/warning-fill.svg?raw"
import xCircleSolid from "@phosphor-icons/core/fill/x-circle-fill.svg?raw"
import youtubeLogoSolid from "@phosphor-icons/core/fill/youtube-logo-fill.svg?raw"
import arrowDown from "@phosphor-icons/core/regular/arrow-down.svg?raw"
import arrowLeft from "@phosphor-icons/core/regular/arrow-left.svg?raw"
import arrowLineLeft from "@phosphor-icons/core/regular/arrow-line-left.svg?raw"
import arrowLineRight from "@phosphor-icons/core/regular/arrow-line-right.svg?raw"
import arrowRight from "@phosphor-icons/core/regular/arrow-right.svg?raw"
import arrowSquareOut from "@phosphor-icons/core/regular/arrow-square-out.svg?raw"
import arrowUUpLeft from "@phosphor-icons/core/regular/arrow-u-up-left.svg?raw"
import arrowUUpRight from "@phosphor-icons/core/regular/arrow-u-up-right.svg?raw"
import arrowUp from "@phosphor-icons/core/regular/arrow-up.svg?raw"
import arrowsClockwise from "@phosphor-icons/core/regular/arrows-clockwise.svg?raw"
import arrowsInSimple from "@phosphor-icons/core/regular/arrows-in-simple.svg?raw"
import arrowsLeftRight from "@phosphor-icons/core/regular/arrows-left-right.svg?raw"
import arrowsOut from "@phosphor-icons/core/regular/arrows-out.svg?raw"
import arrowsOutSimple from "@phosphor-icons/core/regular/arrows-out-simple.svg?raw"
import at from "@phosphor-icons/core/regular/at.svg?raw"
import bell from "@phosphor-icons/core/regular/bell.svg?raw"
import bellRinging from "@phosphor-icons/core/regular/bell-ringing.svg?raw"
import bug from "@phosphor-icons/core/regular/bug.svg?raw"
import calendarBlank from "@phosphor-icons/core/regular/calendar-blank.svg?raw"
import calendarCheck from "@phosphor-icons/core/regular/calendar-check.svg?raw"
import calendarDots from "@phosphor-icons/core/regular/calendar-dots.svg?raw"
import camera from "@phosphor-icons/core/regular/camera.svg?raw"
import caretDown from "@phosphor-icons/core/regular/caret-down.svg?raw"
import caretLeft from "@phosphor-icons/core/regular/caret-left.svg?raw"
import caretRight from "@phosphor-icons/core/regular/caret-right.svg?raw"
import caretUp from "@phosphor-icons/core/regular/caret-up.svg?raw"
import chat from "@phosphor-icons/core/regular/chat.svg?raw"
import chatCenteredText from "@phosphor-icons/core/regular/chat-centered-text.svg?raw"
import chatCircle from "@phosphor-icons/core/regular/chat-circle.svg?raw"
import chatText from "@phosphor-icons/core/regular/chat-text.svg?raw"
import check from "@phosphor-icons/core/regular/check.svg?raw"
import checkCircle from "@phosphor-icons/core/regular/check-circle.svg?raw"
import checkSquare from "@phosphor-icons/core/regular/check-square.svg?raw"
import checks from "@phosphor-icons/core/regular/checks.svg?raw"
import circle from "@phosphor-icons/core/regular/circle.svg?raw"
import clock from "@phosphor-icons/core/regular/clock.svg?raw"
import clockCounterClockwise from "@phosphor-icons/core/regular/clock-counter-clockwise.svg?raw"
import code from "@phosphor-icons/core/regular/code.svg?raw"
import columns from "@phosphor-icons/core/regular/columns.svg?raw"
import copy from "@phosphor-icons/core/regular/copy.svg?raw"
import diamond from "@phosphor-icons/core/regular/diamond.svg?raw"
import exportArrow from "@phosphor-icons/core/regular/export.svg?raw"
import eyeSlash from "@phosphor-icons/core/regular/eye-slash.svg?raw"
import file from "@phosphor-icons/core/regular/file.svg?raw"
import gear from "@phosphor-icons/core/regular/gear.svg?raw"
import globe from "@phosphor-icons/core/regular/globe.svg?raw"
import hash from "@phosphor-icons/core/regular/hash.svg?raw"
import highlighter from "@phosphor-icons/core/regular/highlighter.svg?raw"
import house from "@phosphor-icons/core/regular/house.svg?raw"
import image from "@phosphor-icons/core/regular/image.svg?raw"
import info from "@phosphor-icons/core/regular/info.svg?raw"
import keyboard from "@phosphor-icons/core/regular/keyboard.svg?raw"
import link from "@phosphor-icons/core/regular/link.svg?raw"
import list from "@phosphor-icons/core/regular/list.svg?raw"
import listBullets from "@phosphor-icons/core/regular/list-bullets.svg?raw"
import listChecks from "@phosphor-icons/core/regular/list-checks.svg?raw"
import lock from "@phosphor-icons/core/regular/lock.svg?raw"
import magnifyingGlass from "@phosphor-icons/core/regular/magnifying-glass.svg?raw"
import mapPin from "@phosphor-icons/core/regular/map-pin.svg?raw"
import paintBrush from "@phosphor-icons/core/regular/paint-brush.svg?raw"
import paragraph from "@phosphor-icons/core/regular/paragraph.svg?raw"
import pen from "@phosphor-icons/core/regular/pen.svg?raw"
import pencilSimple from "@phosphor-icons/core/regular/pencil-simple.svg?raw"
import plus from "@phosphor-icons/core/regular/plus.svg?raw"
import printer from "@phosphor-icons/core/regular/printer.svg?raw"
import prohibit from "@phosphor-icons/core/regular/prohibit.svg?raw"
import pushPin from "@phosphor-icons/core/regular/push-pin.svg?raw"
import puzzlePiece from "@phosphor-icons/core/regular/puzzle-piece.svg?raw"
import question from "@phosphor-icons/core/regular/question.svg?raw"
import shareFat from "@phosphor-icons/core/regular/share-fat.svg?raw"
import signIn from "@phosphor-icons/core/regular/sign-in.svg?raw"
import signOut from "@phosphor-icons/core/regular/sign-out.svg?raw"
import sparkle from "@phosphor-icons/core/regular/sparkle.svg?raw"
import square from "@phosphor-icons/core/regular/square.svg?raw"
import squaresFour from "@phosphor-icons/core/regular/squares-four.svg?raw"
import star from "@phosphor-icons/core/regular/star.svg?raw"
import tag from "@phosphor-icons/core/regular/tag.svg?raw"
import textAUnderline from "@phosphor-icons/core/regular/text-a-underline.svg?raw"
import textAa from "@phosphor-icons/core/regular/text-aa.svg?raw"
import textB from "@phosphor-icons/core/regular/text-b.svg?raw"
import textHOne from "@phosphor-icons/core/regular/text-h-one.svg?raw"
import textHTwo from "@phosphor-icons/core/regular/text-h-two.svg?raw"
import textIndent from "@phosphor-icons/core/regular/text-indent.svg?raw"
import textItalic from "@phosphor-icons/core/regular/text-italic.svg?raw"
import textOutdent from "@phosphor-icons/core/regular/text-outdent.svg?raw"
import textStrikethrough from "@phosphor-icons/core/regular/text-strikethrough.svg?raw"
import textUnderline from "@phosphor-icons/core/regular/text-underline.svg?raw"
import trash from "@phosphor-icons/core/regular/trash.svg?raw"
import trayArrowDown from "@phosphor-icons/core/regular/tray-arrow-down.svg?raw"
import trayArrowUp from "@phosphor-icons/core/regular/tray-arrow-up.svg?raw"
import twitterLogo from "@phosphor-icons/core/regular/twitter-logo.svg?raw"
import user from "@phosphor-icons/core/regular/user.svg?raw"
import userPlus from "@phosphor-icons/core/regular/user-plus.svg?raw"
import users from "@phosphor-icons/core/regular/users.svg?raw"
import usersThree from "@phosphor-icons/core/regular/users-three.svg?raw"
import videoCamera from "@phosphor-icons/core/regular/video-camera.svg?raw"
import warning from "@phosphor-icons/core/regular/warning.svg?raw"
import warningCircle from "@phosphor-icons/core/regular/warning-circle.svg?raw"
import x from "@phosphor-icons/core/regular/x.svg?raw"
import xCircle from "@phosphor-icons/core/regular/x-circle.svg?raw"
import youtubeLogo from "@phosphor-icons/core/regular/youtube-logo.svg?raw"

/** The drawing behind each icon name: in outline, and solid. Letters and arrows have no inside to fill: theirs is bold. */
export const iconShapes = {
  "arrow-down": [arrowDown, arrowDownSolid],
  "arrow-left": [arrowLeft, arrowLeftSolid],
  "arrow-right": [arrowRight, arrowRightSolid],
  "arrow-up": [arrowUp, arrowUpSolid],
  "arrow-to-left": [arrowLineLeft, arrowLineLeftSolid],
  "arrow-to-right": [arrowLineRight, arrowLineRightSolid],
  at: [at, atSolid],
  ban: [prohibit, prohibitSolid],
  bars: [list, listSolid],
  bell: [bell, bellSolid],
  "bell-on": [bellRinging, bellRingingSolid],
  bold: [textB, textBSolid],
  bug: [bug, bugSolid],
  calendar: [calendarBlank, calendarBlankSolid],
  "calendar-alt": [calendarDots, calendarDotsSolid],
  "calendar-check": [calendarCheck, calendarCheckSolid],
  camera: [camera, cameraSolid],
  check: [check, checkSolid],
  "check-circle": [checkCircle, checkCircleSolid],
  "check-double": [checks, checksSolid],
  "check-square": [checkSquare, checkSquareSolid],
  "chevron-down": [caretDown, caretDownSolid],
  "chevron-left": [caretLeft, caretLeftSolid],
  "chevron-right": [caretRight, caretRightSolid],
  "chevron-up": [caretUp, caretUpSolid],
  circle: [circle, circleSolid],
  clock: [clock, clockSolid],
  code: [code, codeSolid],
  cog: [gear, gearSolid],
  columns: [columns, columnsSolid],
  comment: [chatCircle, chatCircleSolid],
  "comment-alt": [chat, chatSolid],
  "comment-alt-lines": [chatText, chatTextSolid],
  "compress-alt": [arrowsInSimple, arrowsInSimpleSolid],
  copy: [copy, copySolid],
  diamond: [diamond, diamondSolid],
  "ellipsis-h": [dotsThree, dotsThree],
  "ellipsis-v": [dotsThreeVertical, dotsThreeVertical],
  "ellipsis-v-alt": [dotsThreeVertical, dotsThreeVertical],
  "exchange-alt": [arrowsLeftRight, arrowsLeftRightSolid],
  "exclamation-circle": [warningCircle, warningCircleSolid],
  "exclamation-triangle": [warning, warningSolid],
  "expand-alt": [arrowsOutSimple, arrowsOutSimpleSolid],
  "expand-arrows": [arrowsOut, arrowsOutSolid],
  "external-link": [arrowSquareOut, arrowSquareOutSolid],
  "eye-slash": [eyeSlash, eyeSlashSolid],
  file: [file, fileSolid],
  "file-export": [exportArrow, exportArrowSolid],
  font: [textAUnderline, textAUnderlineSolid],
  globe: [globe, globeSolid],
  "grid-horizontal": [squaresFour, squaresFourSolid],
  h1: [textHOne, textHOneSolid],
  h2: [textHTwo, textHTwoSolid],
  hashtag: [hash, hashSolid],
  highlighter: [highlighter, highlighterSolid],
  history: [clockCounterClockwise, clockCounterClockwiseSolid],
  home: [house, houseSolid],
  "home-alt": [house, houseSolid],
  image: [image, imageSolid],
  "inbox-in": [trayArrowDown, trayArrowDownSolid],
  "inbox-out": [trayArrowUp, trayArrowUpSolid],
  indent: [textIndent, textIndentSolid],
  "info-circle": [info, infoSolid],
  italic: [textItalic, textItalicSolid],
  keyboard: [keyboard, keyboardSolid],
  link: [link, linkSolid],
  "list-check": [listChecks, listChecksSolid],
  "list-ul": [listBullets, listBulletsSolid],
  lock: [lock, lockSolid],
  "long-arrow-down": [arrowDown, arrowDownSolid],
  "long-arrow-right": [arrowRight, arrowRightSolid],
  "message-lines": [chatCenteredText, chatCenteredTextSolid],
  outdent: [textOutdent, textOutdentSolid],
  "paint-brush": [paintBrush, paintBrushSolid],
  paragraph: [paragraph, paragraphSolid],
  pen: [pen, penSolid],
  pencil: [pencilSimple, pencilSimpleSolid],
  plus: [plus, plusSolid],
  print: [printer, printerSolid],
  "puzzle-piece": [puzzlePiece, puzzlePieceSolid],
  "question-circle": [question, questionSolid],
  redo: [arrowUUpRight, arrowUUpRightSolid],
  search: [magnifyingGlass, magnifyingGlassSolid],
  "search-location": [mapPin, mapPinSolid],
  share: [shareFat, shareFatSolid],
  "sign-in": [signIn, signInSolid],
  "sign-out": [signOut, signOutSolid],
  sparkles: [sparkle, sparkleSolid],
  square: [square, squareSolid],
  star: [star, starSolid],
  strikethrough: [textStrikethrough, textStrikethroughSolid],
  sync: [arrowsClockwise, arrowsClockwiseSolid],
  tag: [tag, tagSolid],
  "text-size": [textAa, textAaSolid],
  thumbtack: [pushPin, pushPinSolid],
  times: [x, xSolid],
  "times-circle": [xCircle, xCircleSolid],
  trash: [trash, trashSolid],
  "trash-alt": [trash, trashSolid],
  twitter: [twitterLogo, twitterLogoSolid],
  underline: [textUnderline, textUnderlineSolid],
  undo: [arrowUUpLeft, arrowUUpLeftSolid],
  user: [user, userSolid],
  "user-friends": [users, usersSolid],
  "user-plus": [userPlus, userPlusSolid],
  users: [usersThree, usersThreeSolid],
  video: [videoCamera, videoCameraSolid],
  youtube: [youtubeLogo, youtubeLogoSolid],
} satisfies Record<string, [outline: string, solid: string]>

/**
 * The union of the table's keys, so a new entry there extends it and a removed one turns its
 * remaining typed uses into compile errors: `cog` is accepted, `gear` is not. This relies on
 * `satisfies`, which checks that each entry is a pair of strings but keeps the literal keys.
 * Annotating the table as a `Record<string, ...>` instead would widen this type to `string` and
 * let every misspelling through. The check exists only at compile time, so a name that arrives as
 * plain data has to be looked up before it can count as one of these.
 */
export type IconName = keyof typeof iconShapes
