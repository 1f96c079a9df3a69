/** The short id of the template that an item with this name makes copies of. */
export const templateNamedIn = (name = ""): string | undefined => /#use-template:(\w+)/.exec(name)?.[1]

/** Whoever names the template in a button has made the button: page and service note him as the item's creator. */
export const makesButton = (name: string, former?: string): boolean =>
  name.includes("#use-template:") && templateNamedIn(name) !== templateNamedIn(former)
