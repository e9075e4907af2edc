import type { ChatMessage } from "../../../contract";
import { fromExactJson, toExactJson } from "../../../contract/exactJson";

/** A message's place in the tree of its chat, without its content. */
export type TreeNode = Pick<ChatMessage, "id" | "parent_id" | "children_id" | "isUser"> & {
  /** when the message was written, in milliseconds since 1970 */
  time: number;
};

/**
 * A chat message in memory. It never changes. A message from the disk is kept as the line of JSON that was read, and is
 * only parsed when needed, since most messages are just passed on to Vantre's windows.
 */
export class StoredMessage implements TreeNode {
  readonly id: string;
  readonly parent_id: string | null;
  readonly children_id: string[];
  readonly isUser: boolean;
  readonly time: number;

  private constructor(
    node: TreeNode,
    private readonly value: ChatMessage | undefined,
    private bytes: Uint8Array | undefined,
  ) {
    this.id = node.id;
    this.parent_id = node.parent_id;
    this.children_id = node.children_id ?? [];
    this.isUser = node.isUser;
    this.time = node.time;
  }

  static of(message: ChatMessage): StoredMessage {
    const value = storable(message);
    return new StoredMessage({ ...value, time: value.timestamp.getTime() }, value, undefined);
  }

  /** `line` includes its line break. */
  static fromLine(node: TreeNode, line: Uint8Array): StoredMessage {
    return new StoredMessage(node, undefined, line);
  }

  get message(): ChatMessage {
    return this.value ?? (fromExactJson(Buffer.from(this.line).toString()) as ChatMessage);
  }

  get line(): Uint8Array {
    this.bytes ??= Buffer.from(`${toExactJson(this.value)}\n`);
    return this.bytes;
  }

  get node(): TreeNode {
    const { id, parent_id, children_id, isUser, time } = this;
    return { id, parent_id, children_id, isUser, time };
  }
}

/**
 * Returns the message as it's stored: `timestamp` is a `Date`, and the field `ref`, which only Vantre's windows use, is
 * left out.
 */
function storable(message: ChatMessage): ChatMessage {
  if (message.timestamp instanceof Date && !("ref" in message)) return message;
  const { ref: _ref, ...kept } = message as ChatMessage & { ref?: unknown };
  return { ...kept, timestamp: new Date(message.timestamp) };
}
