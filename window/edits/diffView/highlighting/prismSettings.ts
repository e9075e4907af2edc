// Without these settings Prism would answer the worker's messages itself.
Object.assign(globalThis, { Prism: { manual: true, disableWorkerMessageHandler: true } });
