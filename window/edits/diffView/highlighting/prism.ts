import "./prismSettings";
import Prism from "prismjs";

// The language files expect Prism as a global, which it doesn't set itself in a worker.
Object.assign(globalThis, { Prism });

export default Prism;
