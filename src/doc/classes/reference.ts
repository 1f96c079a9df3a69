export type { ProjectReference as Reference } from "./project-reference"
