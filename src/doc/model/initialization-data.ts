import type { FeatureDescription, UserRecord } from "../../org/state/app-state"
import type { ProjectTreeInfo } from "./item-record"

type GlobalPair = [name: string, value: any]

/** The service's record about the account. It comes apart from the outline and replaces the same members there. */
export interface UserData {
  user?: UserRecord
  features?: FeatureDescription[]
  settings?: Record<string, any>
  globals?: GlobalPair[]
}

/** All that the page starts from. */
export interface InitializationData extends UserData {
  projectTreeData: {
    /** The service leaves the client with this id out when it signals a change. */
    clientId: string
    mainProjectTreeInfo: ProjectTreeInfo
    /** The lists that other people share into the outline. */
    auxiliaryProjectTreeInfos: ProjectTreeInfo[]
  }
  /** Settings that belong to the document itself. */
  rootProjectMetadata?: Record<string, unknown>
  team?: Record<string, unknown>
  /** Written by the page. */
  fetchedWithClientVersion?: number
}
