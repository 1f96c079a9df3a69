import type { AttrString } from "./attr-string"

/** A format's or inline object's data. Records are shared by all strings that hold the span. */
export type AttributeValue = true | number | string | Record<string, any>

/**
 * What a kind may read of an element. Stored markup is read without page elements, so anything beyond this works in
 * pasted content only.
 */
export interface ReadableElement {
  readonly tagName: string
  readonly style?: CSSStyleDeclaration
  getAttribute(name: string): string | null
}

/** The kinds of the standard start. Other features register theirs behind them. */
export interface AttributeIds {
  Bold: number
  Italic: number
  Underline: number
  Link: number
  Tag: number
  PhoneNumber: number
  Email: number
  SearchMatch: number
  Date: number
  ColoredText: number
  ColoredBackground: number
  Mention: number
}

/** Name → id. Ids decide how elements nest and are stored with the latest colour: never register in another order. */
export const AttributeType = {} as AttributeIds & Record<string, number>

/** Pure formats, which survive where a name is shown with its formatting only. */
export const visualAttributeTypes: number[] = []

const kinds: Attribute[] = []
const atomicIds = new Set<number>()
const exclusiveGroups: number[][] = []

/** A kind of inline format or inline object. */
export class Attribute {
  /** Found in plain text only on request. */
  readonly customizedLocation: boolean = false

  constructor(
    readonly name = "None",
    readonly value = -1,
  ) {}

  /** Marks this kind's spans in a string, for kinds that are recognised in plain text. */
  locateAttribute(_string: AttrString): void {}

  matches(id: number): boolean {
    return id === this.value
  }

  matchesElement(_element: ReadableElement): boolean {
    return false
  }

  /** The id and value that an element gives its text; no id, no attribute. */
  dataByElement(_element: ReadableElement): [id: number | null, value: any] {
    return [null, true]
  }

  toElement(_value: any, _children: Node[]): Node {
    console.log("toElement method hasn't been implemented")
    return document.createElement("div")
  }

  toMarkup(_value: any, children: string[]): string {
    return children.join("")
  }

  /** What the element shows, for kinds whose stored text is only a placeholder. */
  toPlainText(_value: any, stored: string): string {
    return stored
  }
}

export function registerAttribute(
  name: string,
  AttributeClass: new (name: string, id: number) => Attribute,
  { isAtomic = false, isVisual = false } = {},
): void {
  const id = kinds.length
  kinds.push(new AttributeClass(name, id))
  AttributeType[name] = id
  if (isAtomic) atomicIds.add(id)
  if (isVisual) visualAttributeTypes.push(id)
}

/** A character has at most one attribute of the group. */
export function registerExclusiveGroup(ids: number[]): void {
  exclusiveGroups.push(ids)
}

/** Objects that are marked anew whenever a text is read, and never stored. */
export const foundTypes = (): number[] => [AttributeType.Tag, AttributeType.PhoneNumber, AttributeType.Email]

export const registeredKinds = (): readonly Attribute[] => kinds
export const isAtomic = (id: number): boolean => atomicIds.has(id)
export const exclusiveGroupsOf = (id: number): number[][] => exclusiveGroups.filter(group => group.includes(id))

/** Finds kinds. The first that claims an id or an element wins. */
export class AttributeRegistry {
  constructor(private readonly kinds: readonly Attribute[] = registeredKinds()) {}

  byAttribute(id: number): Attribute {
    return this.kinds.find(kind => kind.matches(id)) ?? new Attribute()
  }

  byElement(element: ReadableElement): Attribute {
    return this.kinds.find(kind => kind.matchesElement(element)) ?? new Attribute()
  }
}
