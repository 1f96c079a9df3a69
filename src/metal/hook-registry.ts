import type { HookName, HookStep, HookValues } from "./keys"

type Plugged = { [K in HookName]?: HookStep<HookValues[K]> }
type Steps = HookStep<any>[]
const none: Steps = []

/** Steps that run only while the group's condition holds. */
export class HookGroup {
  private readonly steps = new Map<string, Steps>()

  constructor(private readonly condition?: () => boolean) {}

  get on(): boolean {
    return !this.condition || this.condition()
  }

  middleware<K extends HookName>(name: K, step: HookStep<HookValues[K]>): void {
    const steps = this.steps.get(name)
    if (steps) steps.push(step)
    else this.steps.set(name, [step])
  }

  plug(steps: Plugged): void {
    for (const [name, step] of Object.entries(steps)) this.middleware(name as HookName, step as HookStep<any>)
  }

  stepsFor(name: string): Steps {
    return this.steps.get(name) ?? none
  }

  execute<K extends HookName, R>(name: K, value: HookValues[K], final: ((value: HookValues[K]) => R) | R): R {
    return run([this], name, value, final)
  }
}

/** Named chains of steps. Each step gets the value and the rest of the chain, and may answer in its place. */
export class HookRegistry {
  private readonly always = new HookGroup()
  private readonly groups = [this.always]

  /** Runs the steps of every group that is on, in the order they were added, then `final`. */
  execute<K extends HookName, R>(name: K, value: HookValues[K], final: ((value: HookValues[K]) => R) | R): R {
    return run(this.groups, name, value, final)
  }

  middleware<K extends HookName>(name: K, step: HookStep<HookValues[K]>): void {
    this.always.middleware(name, step)
  }

  plug(steps: Plugged): void {
    this.always.plug(steps)
  }

  group(condition: (() => boolean) | undefined, fill: (group: HookGroup) => void): HookGroup {
    const group = new HookGroup(condition)
    this.groups.push(group)
    fill(group)
    return group
  }
}

function hasSteps(groups: HookGroup[], name: string): boolean {
  for (let place = 0; place < groups.length; place++) if (groups[place]!.stepsFor(name).length) return true
  return false
}

function run(groups: HookGroup[], name: string, value: any, final: any): any {
  // The start runs some hooks for every item: a name without steps must cost next to nothing.
  if (!hasSteps(groups, name)) return typeof final === "function" ? final(value) : final

  // The position is shared by the whole call, so a step that calls `next` twice goes on after the last step run.
  let groupIndex = -1
  let stepIndex = 0
  let steps: Steps = none
  let entered = value
  const next = (passed?: unknown): any => {
    const current = passed === undefined ? entered : passed
    while (stepIndex >= steps.length) {
      groupIndex += 1
      const group = groups[groupIndex]
      if (!group) return typeof final === "function" ? final(current) : final
      steps = group.stepsFor(name)
      if (steps.length > 0 && !group.on) steps = none
      stepIndex = 0
      entered = current
    }
    const step = steps[stepIndex++]!
    return step(current, next)
  }
  return next(value)
}
