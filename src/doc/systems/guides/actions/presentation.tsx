/*
 * Flattens the nested nodes of an action into a queue of slides and types one of them into the
 * page for each click on Next; the first comes without a click. A slide keeps a link to its
 * parent, whose gid is the target for the slide's own node, so a parent must be typed before its
 * children, and both orders see to that. Before a slide is typed, the page is zoomed to its parent
 * if the slide could not be seen otherwise.
 */
import { IconButton } from "../../../../org/kit/controls/icon-button"
import { cssClass } from "../../../../org/kit/style/css-class"
import { useTheme } from "../../../../org/kit/style/theme-context"
import type { GuideAction, GuideNode } from "../../../model/guide"
import type { GuideHandle } from "../guide-runner"
import { bottomBarLook, showScreen } from "../screens"

/** Types an outline into the page, one item for each click. */
export function actOnPresentation(action: GuideAction, guide: GuideHandle): void {
  if (action.actionType !== "presentation-start") return
  const presentation = new GuidePresentation(action.content, action.order, guide)
  showScreen("presentation", <Controls onNext={() => presentation.next()} />)
  presentation.next()
}

interface Slide {
  /** A copy, without children: the guide's own nodes are used again at its next start. */
  node: GuideNode
  /**
   * Undefined at the top level, where the guide's actions then get no target.
   */
  parent: Slide | undefined
  children: Slide[]
}

class GuidePresentation {
  private readonly waiting: Slide[]
  /**
   * The slide that the page shows as its root, as far as this presentation has moved it.
   */
  private zoomed: Slide | undefined
  private typing = Promise.resolve()

  constructor(
    content: GuideNode[],
    order: string | undefined,
    private readonly guide: GuideHandle,
  ) {
    const top = toSlides(content)
    // The first slide brings its zoom along in its own transition, so present() only notes it as
    // zoomed and sends no zoom action for it.
    if (top[0]) top[0].node.transition = "zoomThenType"
    this.waiting = order === "breadthFirst" ? breadthFirst(top) : depthFirst(top)
  }

  /** A click that comes early waits for its turn. */
  next(): void {
    const slide = this.waiting.shift()
    if (slide) this.typing = this.typing.then(() => this.present(slide))
  }

  private async present(slide: Slide) {
    const target = slide.parent?.node.gid
    if (slide.node.transition === "zoomThenType") {
      this.zoomed = slide
    } else if (this.needsParentZoomed(slide)) {
      this.zoomed = slide.parent
      await this.guide.run([{ actionType: "zoom", target, delay: 0 }])
    }
    await this.guide.run([{ actionType: "injectContent", target, contentToInject: [slide.node] }])
  }

  /**
   * Looks upwards from the slide for something that hides it. With A zoomed, a child of A needs
   * nothing. A grandchild under b needs nothing either while b is open, because the question
   * passes on to b, whose parent is A. If b is collapsed, the page must zoom to b. A top-level
   * slide needs the zoom as soon as any slide is zoomed.
   */
  private needsParentZoomed({ parent }: Slide): boolean {
    if (parent === this.zoomed) return false
    return !parent || parent.node.collapsed === true || this.needsParentZoomed(parent)
  }
}

function toSlides(nodes: GuideNode[], parent?: Slide): Slide[] {
  return nodes.map(({ ch = [], ...node }) => {
    // The slide exists before its children do, since each of them points back to it. A node
    // without a gid gets a random one, or its children would have no target.
    const slide: Slide = { node: { ...node, gid: node.gid ?? String(Math.random()) }, parent, children: [] }
    slide.children = toSlides(ch, slide)
    return slide
  })
}

const depthFirst = (slides: Slide[]): Slide[] => slides.flatMap(slide => [slide, ...depthFirst(slide.children)])
/**
 * Puts siblings before anything below them, then takes the branches one by one: A with a child a
 * that holds x, and B with a child b, come out as A, B, a, x, b.
 */
const breadthFirst = (slides: Slide[]): Slide[] => [...slides, ...slides.flatMap(slide => breadthFirst(slide.children))]

function Controls({ onNext }: { onNext(): void }) {
  const theme = useTheme()
  return (
    <div className={`presentation-controls ${cssClass({ ...bottomBarLook(theme), justifyContent: "flex-end" })}`}>
      <div className="forward-back-buttons">
        <IconButton icon="chevron-right" label="Next" style={{ background: theme.buttonColor }} onClick={onNext} />
      </div>
    </div>
  )
}
