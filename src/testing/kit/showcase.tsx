/*
 * Draws one page on which the kit's controls can be seen and tried, a Section for each group.
 * Groups that need state keep it themselves, so a press in one doesn't redraw the others. What
 * opens over the page mostly goes through services: Layers and Notices look up dialogs and
 * messages with `ioc` while they render, so these must be registered before the page is drawn,
 * whereas popups and the pointer tooltip are looked up only on a press. Menu entries and the step
 * sequence are built once, when the module loads.
 */
import { useRef, useState } from "react"
import { ioc, reactor } from "../../metal/registries"
import { Button, ButtonStyle } from "../../org/kit/controls/button"
import { ConfirmBox } from "../../org/kit/controls/confirm-box"
import { Dropdown, DropdownHeader, DropdownOption } from "../../org/kit/controls/dropdown"
import { IconButton } from "../../org/kit/controls/icon-button"
import { StepForm } from "../../org/kit/controls/step-form"
import { createStepSequence, type StepProps } from "../../org/kit/controls/step-sequence"
import { TextInput } from "../../org/kit/controls/text-input"
import { Icon, type IconName } from "../../org/kit/icons/icon"
import { iconShapes } from "../../org/kit/icons/icon-shapes"
import { Flyout, FlyoutAlign } from "../../org/kit/layers/flyout"
import { MenuButton } from "../../org/kit/menus/menu-button"
import { MenuSectionHeader, MenuSeparator } from "../../org/kit/menus/menu-fillers"
import { MenuItem } from "../../org/kit/menus/menu-item"
import { MenuList } from "../../org/kit/menus/menu-list"
import { BlueDot } from "../../org/kit/primitives/blue-dot"
import { HoverTooltip } from "../../org/kit/primitives/hover-tooltip"
import { ProgressBar } from "../../org/kit/primitives/progress-bar"
import { Spinner } from "../../org/kit/primitives/spinner"
import { ToggleSwitch } from "../../org/kit/primitives/toggle-switch"
import { BottomSheet } from "../../org/kit/sheets/bottom-sheet"
import { cssClass } from "../../org/kit/style/css-class"
import { useTheme } from "../../org/kit/style/theme-context"
import { units } from "../../org/kit/style/units"
import { ActionMessageBanner, cannedNotices, showMessage, showMessageComponent, showNotice } from "../../org/messages"
import { Section } from "./section"

/**
 * Takes no props and holds no state. The groups don't depend on each other, so their order here is
 * just their order on the page. They do share one React tree without an error boundary between
 * them: if one throws while rendering, for instance because a service isn't registered, the others
 * go with it.
 */
export function Showcase() {
  return (
    <>
      <Buttons />
      <Fields />
      <Small />
      <Menus />
      <Layers />
      <Notices />
      <Icons />
    </>
  )
}

/**
 * Pairs of name and value, read from ButtonStyle itself, so a style added there appears here
 * without a change. The name serves as caption and as React key.
 */
const buttonStyles = Object.entries(ButtonStyle)

function Buttons() {
  // Both loops use the same keys. That is allowed, because React compares keys only within one
  // array, and each `map` makes its own. A style named Primary thus gives the two buttons
  // "Primary" and "Large Primary".
  return (
    <Section title="Buttons">
      {buttonStyles.map(([name, buttonStyle]) => (
        <Button key={name} buttonStyle={buttonStyle}>
          {name}
        </Button>
      ))}
      {buttonStyles.map(([name, buttonStyle]) => (
        <Button key={name} buttonStyle={buttonStyle} large>
          Large {name}
        </Button>
      ))}
      <Button buttonStyle={ButtonStyle.Primary} huge>
        Huge
      </Button>
      <Button buttonStyle={ButtonStyle.Primary} large loading>
        Loading
      </Button>
      <Button disabled>Disabled</Button>
      <Button href="#">A link</Button>
      <Button additionalText={({ style }) => <span style={{ ...style, marginLeft: 8, opacity: 0.7 }}>⌘⏎</span>}>
        With shortcut
      </Button>
      <IconButton tooltip="Search">
        <Icon icon="search" />
      </IconButton>
      <IconButton tooltip="Not now" disabled>
        <Icon icon="redo" />
      </IconButton>
    </Section>
  )
}

function Fields() {
  const [size, setSize] = useState("Medium")
  // One array of elements serves both dropdowns below, and `size` is their common state. Choosing
  // "Small" in either calls setSize, the group renders again, and "Small" is then the selected
  // option in both. The labels double as keys and as the values compared, so they must differ from
  // each other.
  const options = ["Small", "Medium", "Large"].map(label => (
    <DropdownOption key={label} label={label} isSelected={label === size} onSelect={() => setSize(label)} />
  ))
  // The text inputs get `defaultValue` or nothing, not `value`: they keep what is typed
  // themselves, and a new render after a choice of size doesn't reset them.
  return (
    <Section title="Fields">
      <div style={{ width: 200 }}>
        <TextInput placeholder="Placeholder" label="Plain" />
      </div>
      <div style={{ width: 200 }}>
        <TextInput defaultValue="With text" large label="Large" />
      </div>
      <div style={{ width: 200 }}>
        <TextInput defaultValue="me@" error="This isn't an e-mail address." label="E-mail" />
      </div>
      <Dropdown label="Size">
        <DropdownHeader label="Sizes" />
        {options}
      </Dropdown>
      <Dropdown large label="Size">
        {options}
      </Dropdown>
    </Section>
  )
}

function Small() {
  // One state drives both switches, the second showing its opposite. At first the upper one is on
  // and the other off; a press on either sets `on` to false, and both change places.
  const [on, setOn] = useState(true)
  // The tooltips marked `visible` stand open without a pointer and to the right of their words.
  // The empty boxes 90 pixels wide after them keep the next sample from lying underneath.
  return (
    <Section title="Switches, progress, spinners, marks">
      <ToggleSwitch on={on} label="Sample" onClick={() => setOn(!on)} />
      <ToggleSwitch on={!on} label="Opposite" onClick={() => setOn(!on)} />
      <Spinner />
      <Spinner size={48} />
      <BlueDot />
      <HoverTooltip content="A tooltip explains what it stands beside">
        <span>Rest the pointer here</span>
      </HoverTooltip>
      <HoverTooltip content="Saved" visible theme="success" placement="right">
        <span>Success</span>
      </HoverTooltip>
      <div style={{ width: 90 }} />
      <HoverTooltip content="Not saved" visible theme="error" placement="right">
        <span>Error</span>
      </HoverTooltip>
      <div style={{ width: 90 }} />
      <div style={{ width: 160, marginTop: -24 }}>
        <ProgressBar value={25} max={100} />
      </div>
      <div style={{ width: 160, marginTop: -24 }}>
        <ProgressBar value={95} max={100} />
      </div>
    </Section>
  )
}

/**
 * Elements in a plain array need keys, which must be unique only within that array, so
 * checkEntries may count from the same numbers. React elements are mere descriptions, so this one
 * array can be drawn in several places at once: the standing list, the "More" menu and the bottom
 * sheet. Each place mounts items of its own, but a change here shows in all three.
 */
const menuEntries = [
  <MenuItem key="1" icon="check" label="Complete" shortcut="⌘⏎" />,
  <MenuItem key="2" icon="pencil" label="Add note" shortcut="⇧⏎" />,
  <MenuItem key="3" icon="diamond" label="Mirror" clarifyingText="(Live copy)" badge="new" />,
  <MenuSeparator key="4" />,
  <MenuItem key="5" icon="sync" label="Save" subtext="Autosaved just now" />,
  <MenuItem key="6" icon="trash-alt" label="Delete" disabled />,
]

/**
 * Used by the second standing list and by the menu that opens on hover. "Not checked" passes
 * `checked={false}` outright, where other entries leave the prop undefined. The switch in the last
 * entry gets a fixed `on` and no handler, so nothing here changes it.
 */
const checkEntries = [
  <MenuSectionHeader key="0">Section</MenuSectionHeader>,
  <MenuItem key="1" label="Checked" checked />,
  <MenuItem key="2" label="Not checked" checked={false} blueDot />,
  <MenuItem key="3" pretext="Projects › Garden" label="With a line above that is longer than the menu is wide" />,
  <MenuItem key="4" label="With an extra" extra={<ToggleSwitch on />} />,
]

function Menus() {
  // The first three samples are open as long as the page is, each in a Standing that keeps room
  // for it. The lists among them have their keyboard handling turned off, since both are mounted
  // at the same time. The MenuButtons after them open their content only when used.
  return (
    <Section title="Menus">
      <Standing>
        <MenuList disableKeyboard align={FlyoutAlign.Left} minWidth={220} initialSelect={1}>
          {menuEntries}
        </MenuList>
      </Standing>
      <Standing>
        <MenuList disableKeyboard align={FlyoutAlign.Left} minWidth={220}>
          {checkEntries}
        </MenuList>
      </Standing>
      <Standing>
        <Flyout align={FlyoutAlign.Left} rounded minWidth={220} dense>
          <MenuItem label="Hangs under" />
          <MenuItem label="a search box" />
        </Flyout>
      </Standing>
      <MenuButton
        label="More"
        button={
          <IconButton>
            <Icon icon="ellipsis-v" />
          </IconButton>
        }
        minWidth={200}
      >
        {menuEntries}
      </MenuButton>
      <MenuButton button={<Button>Opens on hover</Button>} actOnHover>
        {checkEntries}
      </MenuButton>
      <MenuButton button={<Button>Asks first</Button>} blockCloseOnInternalClick>
        <div style={{ padding: "0 16px" }}>
          <p style={{ marginBottom: units(1) }}>Are you sure?</p>
          <Button buttonStyle={ButtonStyle.Primary}>Yes</Button>
        </div>
      </MenuButton>
    </Section>
  )
}

/** Room below for a flyout that is always open. */
function Standing({ children }: { children: React.ReactNode }) {
  // The box has no height, so its content hangs out below it, and the bottom margin of 210 pixels
  // holds the room instead. `position: relative` makes the box the reference for children that are
  // positioned absolutely. Content taller than 210 pixels would run into the next row, so raise
  // the margin when a list grows.
  return <div style={{ position: "relative", width: 245, height: 0, marginBottom: 210 }}>{children}</div>
}

/**
 * Built outside of any component on purpose: made during a render, Steps would be a new component
 * type each time, and React would drop the current step and mount it anew. The first step has no
 * way back, hence `showBackButton={false}`. The last passes `close` as its `next`, so finishing
 * the form ends the sequence.
 */
const Steps = createStepSequence<{ code?: string }>([
  ({ next, close }: StepProps<{ code?: string }>) => (
    <StepForm header="Set up two steps" showBackButton={false} next={next}>
      <p style={{ marginBottom: units(2) }}>Scan the code with your authenticator app.</p>
      <Button large type="submit" buttonStyle={ButtonStyle.Primary}>
        Next
      </Button>{" "}
      <Button large type="button" onClick={close}>
        Not now
      </Button>
    </StepForm>
  ),
  ({ prev, close }: StepProps<{ code?: string }>) => (
    <StepForm header="Enter the code" prev={prev} next={close}>
      <TextInput autoFocus large label="Code" />
    </StepForm>
  ),
])

function Layers() {
  const dialogs = ioc("dialogs")
  // The dialog's own text components come from the service. Their names need capitals, because JSX
  // takes a lower-case name for an HTML tag.
  const { Title, Paragraph } = dialogs
  // The sheet isn't opened through a service but is part of this group's output while `sheet` is
  // true. Its `exit` must set this back to false, or the sheet would stay.
  const [sheet, setSheet] = useState(false)
  // Filled when the Popup button mounts. The `!` where it is read relies on that: only a press on
  // this very button reads it, so the button is there by then.
  const popupTarget = useRef<HTMLElement>(null)
  return (
    <Section title="Dialogs, sheets, popups">
      <Button onClick={() => dialogs.showAlert("Something worth knowing.", "An alert")}>Alert</Button>
      <Button
        onClick={() =>
          dialogs.show(
            <ConfirmBox
              title="Delete 12 items?"
              bodyText="You can undo this."
              confirmButtonText="Delete"
              onConfirm={dialogs.hide}
              onClose={dialogs.hide}
            />,
          )
        }
      >
        Confirmation
      </Button>
      <Button
        onClick={() =>
          dialogs.show(
            <>
              <Title>A long dialog</Title>
              {Array.from({ length: 30 }, (_, n) => (
                <Paragraph key={n}>Paragraph {n + 1}: a dialog scrolls when its content is too high.</Paragraph>
              ))}
            </>,
          )
        }
      >
        Long dialog
      </Button>
      <Button onClick={() => dialogs.show(<Steps close={dialogs.hide} />, { boxStyles: { width: 325 } })}>Steps</Button>
      <Button onClick={() => dialogs.show(<Broken />)}>A dialog that fails</Button>
      <Button onClick={() => setSheet(true)}>Bottom sheet</Button>
      <Button ref={popupTarget} onClick={() => ioc("popups").pop(SamplePopup).at(popupTarget.current!)}>
        Popup
      </Button>
      <Button
        onClick={event =>
          ioc("app:tooltip:show-at")(close => <a onClick={close}>Press to close</a>, [event.clientX, event.clientY])
        }
      >
        Tooltip at the pointer
      </Button>
      {sheet && (
        <BottomSheet exit={() => setSheet(false)}>
          <MenuSectionHeader>Sheet</MenuSectionHeader>
          {menuEntries}
        </BottomSheet>
      )}
    </Section>
  )
}

/**
 * Throws when React renders it, not in the click handler, which only hands the element to
 * `dialogs.show`. The error so arises inside the dialog's content. The return type `never` tells
 * that no output ever comes, and still lets it be used as a component.
 */
function Broken(): never {
  throw new Error("This dialog fails on purpose")
}

function SamplePopup({ box, onClose }: { box: import("../../org/poppy/popup-box").PopupBox; onClose: () => void }) {
  const theme = useTheme()
  // The lower left corner of the target's box places the popup, with a gap of 4 pixels: a corner
  // at 100, 240 puts it at left 100, top 244.
  const [left, top] = box.bottom.left.tuple
  return (
    <div
      className={cssClass({
        position: "absolute",
        left,
        top: top + 4,
        padding: units(1),
        background: theme.menuBackground,
        color: theme.menuTextColor,
        border: `1px solid ${theme.menuBorder}`,
      })}
    >
      Anchored <Button onClick={onClose}>Close</Button>
    </div>
  )
}

function Notices() {
  const messages = ioc("messages")
  // The samples take different ways in: imported functions, the `messages` service, and an event
  // on `reactor`. The first two pass their text with markup in it, so a text put there from
  // elsewhere would need escaping first.
  return (
    <Section title="Messages and notices">
      <Button onClick={() => showMessage('2 items deleted. <a class="undelete">Undo</a>')}>Message</Button>
      <Button onClick={() => showMessage("Your changes can't be <b>saved</b> right now.", true)}>Error message</Button>
      <Button
        onClick={() =>
          showMessageComponent(null, () => <ActionMessageBanner message="Clip this page" actionMessage="Clip here!" />)
        }
      >
        Action message
      </Button>
      <Button onClick={() => showNotice(cannedNotices.mirrorCopiedNotice)}>Notice</Button>
      <Button onClick={() => messages.success("The link is copied.", 5000)}>Success</Button>
      <Button onClick={() => messages.failure("This didn't work.", 5000)}>Failure</Button>
      <Button
        onClick={() =>
          reactor.fire("messages:notice", "warning", {
            text: "This link is broken.",
            actionName: "Unlink",
            // There is no link here to remove, so the action has nothing to do.
            onAction: () => {},
          })
        }
      >
        Warning
      </Button>
    </Section>
  )
}

function Icons() {
  // The list comes from iconShapes, so a new shape shows up by itself. `Object.keys` gives plain
  // strings, hence the cast. Each icon is drawn twice, without a pack and with "fas", and its name
  // appears as the title when the pointer rests on it.
  return (
    <Section title="Icons">
      {(Object.keys(iconShapes) as IconName[]).map(icon => (
        <span key={icon} title={icon} style={{ width: 44 }}>
          <Icon icon={icon} /> <Icon icon={icon} pack="fas" />
        </span>
      ))}
    </Section>
  )
}
