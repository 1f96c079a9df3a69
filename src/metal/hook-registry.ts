import { Progress, reportFailure } from "./guard"
import type { HookAnswer, HookDefault, HookName, HookStep, HookValues } from "./keys"

type Plugged = { [K in HookName]?: HookStep<K> }
type Step = (value: any, next: (value?: any) => any) => any
type Steps = Step[]
const none: Steps = []

/** Steps that run only while the group's condition holds. */
class HookGroup {
  private readonly steps = new Map<string, Steps>()

  constructor(
    private readonly condition?: () => boolean,
    private readonly onStepAdded?: (name: string) => void,
  ) {}

  get on(): boolean {
    return !this.condition || this.condition()
  }

  middleware<K extends HookName>(name: K, step: HookStep<K>): void {
    const steps = this.steps.get(name)
    if (steps) steps.push(step)
    else this.steps.set(name, [step])
    this.onStepAdded?.(name)
  }

  plug(steps: Plugged): void {
    for (const [name, step] of Object.entries(steps)) this.middleware(name as HookName, step as Step)
  }

  stepsFor(name: string): Steps {
    return this.steps.get(name) ?? none
  }

  execute<K extends HookName>(name: K, value: HookValues[K], final: HookDefault<K>): HookAnswer<K> {
    return run([this], name, value, final)
  }
}

/** Named chains of steps. Each step gets the value and the rest of the chain, and may answer in its place. */
export class HookRegistry {
  private readonly groups: HookGroup[] = []
  /** The groups that have steps of a name. Rows and walks run hooks too often to ask all groups each time. */
  private readonly groupsByName = new Map<string, HookGroup[]>()
  private readonly always = this.group(undefined, () => {})
  private readonly guarded = new Set<string>()

  /** Runs the steps of every group that is on, in the order they were added, then `final`. */
  execute<K extends HookName>(name: K, value: HookValues[K], final: HookDefault<K>): HookAnswer<K> {
    return run(this.groupsByName.get(name), name, value, final, this.guarded)
  }

  /** For hooks that run while the outline is drawn: a step that throws is reported and skipped, and the rest answers. */
  guard(...names: HookName[]): void {
    for (const name of names) this.guarded.add(name)
  }

  middleware<K extends HookName>(name: K, step: HookStep<K>): void {
    this.always.middleware(name, step)
  }

  /** Adds a step that changes neither the value nor the answer: the rest of the chain follows the action. */
  before<K extends HookName>(name: K, action: (value: HookValues[K]) => void): void {
    this.middleware(name, (value, next) => {
      action(value)
      return next(value)
    })
  }

  plug(steps: Plugged): void {
    this.always.plug(steps)
  }

  group(condition: (() => boolean) | undefined, fill: (group: HookGroup) => void): HookGroup {
    const group = new HookGroup(condition, name =>
      this.groupsByName.set(
        name,
        this.groups.filter(each => each.stepsFor(name).length),
      ),
    )
    this.groups.push(group)
    fill(group)
    return group
  }
}

function run(
  groups: HookGroup[] | undefined,
  name: string,
  value: any,
  final: any,
  guarded?: ReadonlySet<string>,
): any {
  // The start runs some hooks for every item: a name without steps must cost next to nothing.
  if (!groups) return typeof final === "function" ? final(value) : final

  // The position is shared by the whole call, so a step that calls `next` twice goes on after the last step run.
  let groupIndex = -1
  let stepIndex = 0
  let steps: Steps = none
  let entered = value
  let progress: Progress = Progress.Open
  let answer: unknown
  const next = (passed?: unknown): any => {
    const current = passed === undefined ? entered : passed
    while (stepIndex >= steps.length) {
      groupIndex += 1
      const group = groups[groupIndex]
      if (!group) {
        progress = Progress.InDefault
        answer = typeof final === "function" ? final(current) : final
        progress = Progress.Answered
        return answer
      }
      steps = group.stepsFor(name)
      if (steps.length > 0 && !group.on) steps = none
      stepIndex = 0
      entered = current
    }
    const step = steps[stepIndex++]!
    try {
      answer = step(current, next)
    } catch (error) {
      if (progress === Progress.InDefault || !guarded?.has(name)) throw error
      reportFailure(step, name, error)
      if (progress === Progress.Open) return next(current)
    }
    progress = Progress.Answered
    return answer
  }
  return next(value)
}
