/*
 * Adds a section with the main tree's top-level pages to the left bar, and below them a button for
 * new ones. The bar hands in the components for the frame and the list, so this code supplies just
 * the data. The section's name and the button are slots of their own with defaults here. Until the
 * main tree is ready the list is empty and has no button.
 */
import { keepWriting } from "../../../editor/content"
import type { Provider } from "../../../metal/app"
import { uiDecorators } from "../../../metal/registries"
import { Button, ButtonStyle } from "../../../org/kit/controls/button"
import { Icon } from "../../../org/kit/icons/icon"
import { getMainProjectTreeIfReady } from "../../lookups/open-trees"
import { childLocations } from "./flatten-rows"
import { openNewPage } from "./row"
import type { LeftBarSectionProps } from "./section"

declare module "../../../metal/keys" {
  interface SlotProps {
    "left-bar:home-section-name": Record<never, never>
    "left-bar:new-node-button": { onNewRootPageClicked(): void }
  }
}

/** The left bar's section with the top-level items. */
const homeSectionProvider: Provider = {
  name: "doc/shell/home-section",

  register() {
    uiDecorators.decorate("home:left-bar-section", props => <HomeSection {...props} />)
  },
}

export default homeSectionProvider

/**
 * Two of the three parts that a row's context can have: a top-level page adds its id as the third,
 * and the rows below it share that context.
 */
const context = ["leftbar", "home"]

function HomeSection({ Section, FilesList }: LeftBarSectionProps) {
  const tree = getMainProjectTreeIfReady()
  const root = tree?.getRootProject()
  // The child count is the index after the last child: with two children the new page gets index
  // 2.
  const onNewRootPageClicked = () => root && openNewPage(root, root.children.length)
  // The locations are wrapped so that each render of the list starts a new generator; a single one
  // would be used up after the first.
  return (
    <Section name={uiDecorators("left-bar:home-section-name", () => "Home")} context={context}>
      <FilesList
        locations={root ? { [Symbol.iterator]: () => childLocations(root) } : []}
        context={context}
        endOfSection={
          tree && !tree.isReadOnly() && uiDecorators("left-bar:new-node-button", drawButton, { onNewRootPageClicked })
        }
      />
    </Section>
  )
}

/**
 * The 48px are the two side margins of 24px.
 */
const buttonLook = { display: "block", width: "calc(100% - 48px)", margin: "12px 24px 0" }

const drawButton = ({ onNewRootPageClicked }: { onNewRootPageClicked(): void }) => (
  <Button type="button" style={buttonLook} onMouseDown={keepWriting} onClick={onNewRootPageClicked}>
    <Icon icon="plus" style={{ opacity: 0.5 }} /> New node
  </Button>
)

/** For the slot "left-bar:new-node-button", where onboarding wants the button to be noticed. */
export const drawPrimaryNewButton: typeof drawButton = ({ onNewRootPageClicked }) => (
  <Button
    type="button"
    buttonStyle={ButtonStyle.Primary}
    style={buttonLook}
    onMouseDown={keepWriting}
    onClick={onNewRootPageClicked}
  >
    <Icon icon="plus" /> New
  </Button>
)
