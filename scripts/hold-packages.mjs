// Loaded before a program that writes to the packages. One that outlives its command is waited for by the next.
import { dirname } from "node:path"
import { claim } from "./instance.mjs"

await claim(`packages of ${dirname(import.meta.dirname)}`, "wait", () => undefined)
