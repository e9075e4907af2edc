// The highlighter would answer the worker's messages itself.
Object.assign(globalThis, { Prism: { manual: true, disableWorkerMessageHandler: true } });
