/** Some rows of one table, as a snapshot delivers them. */
export interface SnapshotFrame {
  table: string
  rows: Record<string, unknown>[]
}

export interface ImportOptions<Frame> {
  /** False once the snapshot belongs to another person, business or branch: the import ends with an error. */
  isCurrent?: () => boolean
  /** After the last frame of each group, once it and all before it are stored: from here the import may resume. */
  onSaved?: (frame: Frame, rowCount: number) => unknown
  onApplied?: (frame: Frame, rowCount: number) => unknown
}

/** Stores a snapshot in order and tells the screens at the end. Gives the tables that it brought. */
export async function importSnapshotFrames<Frame extends SnapshotFrame>(
  _frames: readonly Frame[],
  _epoch: number,
  _options: ImportOptions<Frame> = {},
): Promise<Set<string>> {
  throw new Error('not built yet')
}
