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
import dotsThreeSolid from "@phosphor-icons/core/bold/dots-three-bold.svg?raw"
import dotsThreeVerticalSolid from "@phosphor-icons/core/bold/dots-three-vertical-bold.svg?raw"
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
import alarmSolid from "@phosphor-icons/core/fill/alarm-fill.svg?raw"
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
import alarm from "@phosphor-icons/core/light/alarm-light.svg?raw"
import arrowDown from "@phosphor-icons/core/light/arrow-down-light.svg?raw"
import arrowLeft from "@phosphor-icons/core/light/arrow-left-light.svg?raw"
import arrowLineLeft from "@phosphor-icons/core/light/arrow-line-left-light.svg?raw"
import arrowLineRight from "@phosphor-icons/core/light/arrow-line-right-light.svg?raw"
import arrowRight from "@phosphor-icons/core/light/arrow-right-light.svg?raw"
import arrowSquareOut from "@phosphor-icons/core/light/arrow-square-out-light.svg?raw"
import arrowUUpLeft from "@phosphor-icons/core/light/arrow-u-up-left-light.svg?raw"
import arrowUUpRight from "@phosphor-icons/core/light/arrow-u-up-right-light.svg?raw"
import arrowUp from "@phosphor-icons/core/light/arrow-up-light.svg?raw"
import arrowsClockwise from "@phosphor-icons/core/light/arrows-clockwise-light.svg?raw"
import arrowsInSimple from "@phosphor-icons/core/light/arrows-in-simple-light.svg?raw"
import arrowsLeftRight from "@phosphor-icons/core/light/arrows-left-right-light.svg?raw"
import arrowsOut from "@phosphor-icons/core/light/arrows-out-light.svg?raw"
import arrowsOutSimple from "@phosphor-icons/core/light/arrows-out-simple-light.svg?raw"
import at from "@phosphor-icons/core/light/at-light.svg?raw"
import bell from "@phosphor-icons/core/light/bell-light.svg?raw"
import bellRinging from "@phosphor-icons/core/light/bell-ringing-light.svg?raw"
import bug from "@phosphor-icons/core/light/bug-light.svg?raw"
import calendarBlank from "@phosphor-icons/core/light/calendar-blank-light.svg?raw"
import calendarCheck from "@phosphor-icons/core/light/calendar-check-light.svg?raw"
import calendarDots from "@phosphor-icons/core/light/calendar-dots-light.svg?raw"
import camera from "@phosphor-icons/core/light/camera-light.svg?raw"
import caretDown from "@phosphor-icons/core/light/caret-down-light.svg?raw"
import caretLeft from "@phosphor-icons/core/light/caret-left-light.svg?raw"
import caretRight from "@phosphor-icons/core/light/caret-right-light.svg?raw"
import caretUp from "@phosphor-icons/core/light/caret-up-light.svg?raw"
import chatCenteredText from "@phosphor-icons/core/light/chat-centered-text-light.svg?raw"
import chatCircle from "@phosphor-icons/core/light/chat-circle-light.svg?raw"
import chat from "@phosphor-icons/core/light/chat-light.svg?raw"
import chatText from "@phosphor-icons/core/light/chat-text-light.svg?raw"
import check from "@phosphor-icons/core/light/check-light.svg?raw"
import checkSquare from "@phosphor-icons/core/light/check-square-light.svg?raw"
import checks from "@phosphor-icons/core/light/checks-light.svg?raw"
import circle from "@phosphor-icons/core/light/circle-light.svg?raw"
import clockCounterClockwise from "@phosphor-icons/core/light/clock-counter-clockwise-light.svg?raw"
import clock from "@phosphor-icons/core/light/clock-light.svg?raw"
import code from "@phosphor-icons/core/light/code-light.svg?raw"
import columns from "@phosphor-icons/core/light/columns-light.svg?raw"
import copy from "@phosphor-icons/core/light/copy-light.svg?raw"
import diamond from "@phosphor-icons/core/light/diamond-light.svg?raw"
import dotsThree from "@phosphor-icons/core/light/dots-three-light.svg?raw"
import dotsThreeVertical from "@phosphor-icons/core/light/dots-three-vertical-light.svg?raw"
import exportArrow from "@phosphor-icons/core/light/export-light.svg?raw"
import eyeSlash from "@phosphor-icons/core/light/eye-slash-light.svg?raw"
import file from "@phosphor-icons/core/light/file-light.svg?raw"
import gear from "@phosphor-icons/core/light/gear-light.svg?raw"
import globe from "@phosphor-icons/core/light/globe-light.svg?raw"
import hash from "@phosphor-icons/core/light/hash-light.svg?raw"
import highlighter from "@phosphor-icons/core/light/highlighter-light.svg?raw"
import house from "@phosphor-icons/core/light/house-light.svg?raw"
import image from "@phosphor-icons/core/light/image-light.svg?raw"
import info from "@phosphor-icons/core/light/info-light.svg?raw"
import keyboard from "@phosphor-icons/core/light/keyboard-light.svg?raw"
import link from "@phosphor-icons/core/light/link-light.svg?raw"
import listBullets from "@phosphor-icons/core/light/list-bullets-light.svg?raw"
import listChecks from "@phosphor-icons/core/light/list-checks-light.svg?raw"
import list from "@phosphor-icons/core/light/list-light.svg?raw"
import lock from "@phosphor-icons/core/light/lock-light.svg?raw"
import magnifyingGlass from "@phosphor-icons/core/light/magnifying-glass-light.svg?raw"
import mapPin from "@phosphor-icons/core/light/map-pin-light.svg?raw"
import paintBrush from "@phosphor-icons/core/light/paint-brush-light.svg?raw"
import paragraph from "@phosphor-icons/core/light/paragraph-light.svg?raw"
import pen from "@phosphor-icons/core/light/pen-light.svg?raw"
import pencilSimple from "@phosphor-icons/core/light/pencil-simple-light.svg?raw"
import plus from "@phosphor-icons/core/light/plus-light.svg?raw"
import printer from "@phosphor-icons/core/light/printer-light.svg?raw"
import prohibit from "@phosphor-icons/core/light/prohibit-light.svg?raw"
import pushPin from "@phosphor-icons/core/light/push-pin-light.svg?raw"
import puzzlePiece from "@phosphor-icons/core/light/puzzle-piece-light.svg?raw"
import question from "@phosphor-icons/core/light/question-light.svg?raw"
import shareFat from "@phosphor-icons/core/light/share-fat-light.svg?raw"
import signIn from "@phosphor-icons/core/light/sign-in-light.svg?raw"
import signOut from "@phosphor-icons/core/light/sign-out-light.svg?raw"
import sparkle from "@phosphor-icons/core/light/sparkle-light.svg?raw"
import square from "@phosphor-icons/core/light/square-light.svg?raw"
import squaresFour from "@phosphor-icons/core/light/squares-four-light.svg?raw"
import star from "@phosphor-icons/core/light/star-light.svg?raw"
import tag from "@phosphor-icons/core/light/tag-light.svg?raw"
import textAUnderline from "@phosphor-icons/core/light/text-a-underline-light.svg?raw"
import textAa from "@phosphor-icons/core/light/text-aa-light.svg?raw"
import textB from "@phosphor-icons/core/light/text-b-light.svg?raw"
import textHOne from "@phosphor-icons/core/light/text-h-one-light.svg?raw"
import textHTwo from "@phosphor-icons/core/light/text-h-two-light.svg?raw"
import textIndent from "@phosphor-icons/core/light/text-indent-light.svg?raw"
import textItalic from "@phosphor-icons/core/light/text-italic-light.svg?raw"
import textOutdent from "@phosphor-icons/core/light/text-outdent-light.svg?raw"
import textStrikethrough from "@phosphor-icons/core/light/text-strikethrough-light.svg?raw"
import textUnderline from "@phosphor-icons/core/light/text-underline-light.svg?raw"
import trash from "@phosphor-icons/core/light/trash-light.svg?raw"
import twitterLogo from "@phosphor-icons/core/light/twitter-logo-light.svg?raw"
import user from "@phosphor-icons/core/light/user-light.svg?raw"
import userPlus from "@phosphor-icons/core/light/user-plus-light.svg?raw"
import users from "@phosphor-icons/core/light/users-light.svg?raw"
import usersThree from "@phosphor-icons/core/light/users-three-light.svg?raw"
import videoCamera from "@phosphor-icons/core/light/video-camera-light.svg?raw"
import warningCircle from "@phosphor-icons/core/light/warning-circle-light.svg?raw"
import warning from "@phosphor-icons/core/light/warning-light.svg?raw"
import xCircle from "@phosphor-icons/core/light/x-circle-light.svg?raw"
import x from "@phosphor-icons/core/light/x-light.svg?raw"
import youtubeLogo from "@phosphor-icons/core/light/youtube-logo-light.svg?raw"

/** The drawing behind each icon name: in outline, and solid. Letters and arrows have no inside to fill: theirs is bold. */
export const iconShapes = {
  "alarm-snooze": [alarm, alarmSolid],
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
  "ellipsis-h": [dotsThree, dotsThreeSolid],
  "ellipsis-v": [dotsThreeVertical, dotsThreeVerticalSolid],
  "ellipsis-v-alt": [dotsThreeVertical, dotsThreeVerticalSolid],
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

export type IconName = keyof typeof iconShapes
