import "./prismSettings";
import Prism from "prismjs";

// The languages look for it here; in a worker it doesn't put itself there.
Object.assign(globalThis, { Prism });

export default Prism;
