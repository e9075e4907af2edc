import type { StoreApi, UseBoundStore } from "zustand";

/** A store whose subscriptions can select a part of the state. Views use it as a hook with a selector. */
export type SelectorStore<State> = Omit<UseBoundStore<StoreApi<State>>, "subscribe"> & {
  (): State;
  <Slice>(selector: (state: State) => Slice): Slice;
  subscribe: {
    (listener: (state: State, previous: State) => void): () => void;
    <Slice>(
      selector: (state: State) => Slice,
      listener: (slice: Slice, previous: Slice) => void,
      options?: { equalityFn?: (a: Slice, b: Slice) => boolean; fireImmediately?: boolean },
    ): () => void;
  };
};
