import type { SavedTemplate } from '../../../common/labels/template'
import { IDB_NAMES } from '../../foundation/slot'
import { inSmallDatabase } from '../../storage/database/smallDatabase'

/** What this device holds of one branch's label templates. */
export interface TemplateCopy {
  templates: SavedTemplate[]
  /** The ids of those that the server has never confirmed. */
  neverSent: string[]
  /** For each design that waits here: the `updated_at` of the server's version that it was made from. */
  madeFrom?: Readonly<Record<string, string | undefined>>
}

const EMPTY: TemplateCopy = { templates: [], neverSent: [] }
export const NOT_KEPT = 'The template could not be saved on this device.'

export async function readCopy(branch: string): Promise<TemplateCopy> {
  try {
    return (
      (await inSmallDatabase(IDB_NAMES.labelTemplates, 'readonly', store => store.get(branch), NOT_KEPT)) ??
      EMPTY
    )
  } catch (error) {
    console.error('[barcodeTemplatesV2] cache read error:', error)
    return EMPTY
  }
}

/** In one transaction, so that no save of any window slips in between. Null when the device did not take it. */
export async function changeCopy(
  branch: string,
  change: (copy: TemplateCopy) => TemplateCopy,
): Promise<TemplateCopy | null> {
  let changed = EMPTY
  const rewrite = (store: IDBObjectStore) => {
    const reading = store.get(branch)
    reading.onsuccess = () => {
      changed = change(reading.result ?? EMPTY)
      store.put(changed, branch)
    }
    return reading
  }
  try {
    await inSmallDatabase(IDB_NAMES.labelTemplates, 'readwrite', rewrite, NOT_KEPT)
    return changed
  } catch (error) {
    console.error('[barcodeTemplatesV2] cache write error:', error)
    return null
  }
}
