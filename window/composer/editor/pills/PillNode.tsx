import { DecoratorNode, type LexicalNode, type NodeKey, type SerializedLexicalNode } from "lexical";
import type { ComponentType, ReactElement } from "react";

export interface PillViewProps<Data> {
  data: Data;
  nodeKey: NodeKey;
}

/**
 * A mention, drawn as a small label. The caret moves across it as if it were one letter. In the plain text
 * that the editor reports, it's a token.
 */
export abstract class PillNode<Data extends object = object> extends DecoratorNode<ReactElement> {
  readonly __data: Data;

  constructor(data: Data, key?: NodeKey) {
    super(key);
    this.__data = data;
  }

  override createDOM(): HTMLElement {
    const element = document.createElement("span");
    element.style.display = "inline-block";
    element.style.maxWidth = "100%";
    return element;
  }
  override updateDOM(): boolean {
    return false;
  }
  override isInline(): true {
    return true;
  }
  override isKeyboardSelectable(): boolean {
    return true;
  }
  override exportJSON(): SerializedLexicalNode & Data {
    return { ...super.exportJSON(), ...this.__data };
  }
}

interface PillKind<Data> {
  /** the node's type in stored drafts */
  type: string;
  toToken(data: Data): string;
  /** picks the fields from a stored draft */
  read(stored: Data): Data;
  View: ComponentType<PillViewProps<Data>>;
}

/** Creates the node class for one kind of pill. */
export function definePill<Data extends object>({ type, toToken, read, View }: PillKind<Data>) {
  return class Pill extends PillNode<Data> {
    static override getType(): string {
      return type;
    }
    static override clone(node: Pill): Pill {
      return new Pill(node.__data, node.__key);
    }
    static override importJSON(stored: SerializedLexicalNode): Pill {
      return new Pill(read(stored as SerializedLexicalNode & Data));
    }
    override getTextContent(): string {
      return toToken(this.__data);
    }
    override decorate(): ReactElement {
      return <View data={this.__data} nodeKey={this.__key} />;
    }
  };
}

export const isPillNode = (node: LexicalNode | null | undefined): node is PillNode =>
  node instanceof PillNode;
