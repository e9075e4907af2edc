/** The actions that a review view sends to its save manager. */

export const SaveActionKind = {
  CODE_ACTION: "Code Action",
  FILE_ACTION: "File Action",
  LINE_ACTION: "Line Action",
} as const;

export const BulkActionType = { ACCEPT_ALL: "Accept All", UNDO_ALL: "Undo All" } as const;

export const FileActionType = {
  ACCEPT_FILE: "Accept All File Changes",
  ACCEPT_FILE_REMAINING: "Accept Remaining File Changes",
  UNDO_FILE: "Undo All File Changes",
} as const;

export const LineActionType = {
  ACCEPT_LINE: "Accept Line",
  REJECT_LINE: "Reject Line",
  UNDO_LINE: "Undo Line",
} as const;

/**
 * The union of a constant object's values, so a new entry in the object extends the type too.
 */
type ValueOf<Enumeration> = Enumeration[keyof Enumeration];

/**
 * `level` decides the shape of `action`: checking it first tells the compiler which types and
 * fields are there.
 */
export type SaveAction =
  | {
      level: typeof SaveActionKind.LINE_ACTION;
      /**
       * The index alone doesn't identify a change, so the file name goes with it.
       */
      action: { type: ValueOf<typeof LineActionType>; filename: string; diffInteractiveIndex: number };
    }
  | {
      level: typeof SaveActionKind.FILE_ACTION;
      /**
       * Without an index, the action is about the file as a whole.
       */
      action: { type: ValueOf<typeof FileActionType>; filename: string };
    }
  /** for all files of the view */
  | { level: typeof SaveActionKind.CODE_ACTION; action: { type: ValueOf<typeof BulkActionType> } };
