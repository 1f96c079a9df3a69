import { benchPage } from "./page"

const [size = "100000", runs = "60"] = process.argv.slice(2)
await benchPage(Number(size), Number(runs))
