/*
 * Lets a subclass define an event by its name and data, and track it in one call that builds the
 * instance and passes it to the keeper.
 */
import { ioc } from "../../metal/registries"
import { Fact } from "./fact"

/** A usage event with a type of its own. */
export abstract class Trackable {
  abstract get factName(): string
  abstract get factData(): Record<string, unknown>

  /**
   * The `this` type takes the arguments from the subclass's constructor and rules out a call on
   * the abstract class itself.
   */
  static track<A extends unknown[]>(this: new (...args: A) => Trackable, ...args: A): void {
    try {
      // Construction is inside the `try`, so a throwing constructor or an unregistered keeper is
      // logged and doesn't reach the caller.
      ioc("keeper").track(new this(...args))
    } catch (error) {
      console.error(error)
    }
  }

  toFact(): Fact {
    return new Fact(this.factName, this.factData)
  }
}
