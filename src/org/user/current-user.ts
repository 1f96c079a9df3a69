import { makeObservable, observableRef, runInAction } from "mobx"
import type { UserData } from "../../doc/model/initialization-data"
import type { Provider } from "../../metal/app"
import { appConfig, ioc } from "../../metal/registries"
import type { FeatureSwitches } from "../state/app-state"
import { Experiments } from "./experiments"
import { fetchUserData } from "./fetch-user-data"

declare module "../../metal/keys" {
  interface Services {
    user: CurrentUser
  }
  interface Configuration {
    /** An embedding page may name its anonymous visitor. */
    user: { anon?: { id?: string } }
  }
}

/** Who the user is. Screens and tracking that read it run again when the user is recognised anew. */
export class CurrentUser {
  data: UserData | undefined = undefined
  /** Settings of the user that travel with the outline. */
  readonly storage = {
    get sync() {
      return ioc("user.storage-sync")
    },
  }

  constructor() {
    makeObservable(this, { data: observableRef })
  }

  get id(): number | string {
    return this.data?.user?.id ?? appConfig("user")?.anon?.id ?? "Anonymous"
  }

  get anonymous(): boolean {
    return !this.data?.user
  }

  get recognized(): boolean {
    return !this.anonymous
  }

  get auth(): { type: "pass" | "code" | "unknown" } {
    const { user } = this.data ?? {}
    return { type: user ? (user.hasPassword ? "pass" : "code") : "unknown" }
  }

  get features(): { dict: FeatureSwitches } {
    return { dict: this.data?.settings?.features ?? {} }
  }

  get experiments(): Experiments {
    return new Experiments(this.data?.globals)
  }

  get invite(): { link: string } {
    return { link: this.data?.user ? (this.data.user.inviteLink ?? "") : "unknown" }
  }

  recognize(data: UserData): void {
    runInAction(() => {
      this.data = data
    })
  }

  /** Asks the service who the user is by now. A failure changes nothing. */
  async refresh(): Promise<void> {
    const data = await fetchUserData().catch(() => null)
    if (data) this.recognize(data)
  }
}

const userProvider: Provider = {
  name: "org/user",
  register: app => app.resolver("user", () => new CurrentUser()),
}

export default userProvider
