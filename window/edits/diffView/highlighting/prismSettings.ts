// Without these settings, Prism would handle the worker's messages itself.
Object.assign(globalThis, { Prism: { manual: true, disableWorkerMessageHandler: true } });
