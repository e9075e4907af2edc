import { Socket } from "node:net";
import { beforeEach } from "vitest";
import { notOnWindows } from "./notOnWindows";

// Wine 8 fails every connection that asks for keep-alive, as those of fetch do.
Socket.prototype.setKeepAlive = function () {
  return this;
};

beforeEach(({ task, skip }) => {
  const row = notOnWindows.find(
    ([file, , ...tests]) => file === task.file.name && tests.some((test) => task.name.startsWith(test)),
  );
  if (row) skip(row[1]);
});
