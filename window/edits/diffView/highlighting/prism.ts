import "./prismSettings";
import Prism from "prismjs";

// The language files look for Prism among the globals, where it doesn't put itself in a worker.
Object.assign(globalThis, { Prism });

export default Prism;
