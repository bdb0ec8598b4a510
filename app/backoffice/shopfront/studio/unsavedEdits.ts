import type { ShopDesign } from '../../../../common/shop/design/design'
import { isShopDesign, normalizeShopDesign } from '../../../../common/shop/design/normalizeShopDesign'
import { readRecordSetting } from '../../../foundation/settingsStore'
import { lsColon } from '../../../foundation/slot'

interface UnsavedDesignEdits {
  baseRevision: number
  design: ShopDesign
  /** Written as the studio closed. */
  dirty?: true
}

/** One person's copy of what he has not saved yet, kept on this device through a closed page or a crash. */
export function unsavedEditsOf(userId: unknown, businessId: number) {
  const key = lsColon(`shopfront-design:${userId}:${businessId}`)
  return {
    read(): UnsavedDesignEdits | null {
      const { baseRevision, design } = readRecordSetting(key)
      if (!isShopDesign(design)) return null
      return { baseRevision: Number(baseRevision) || 0, design: normalizeShopDesign(design) }
    },
    write(edits: UnsavedDesignEdits | null): void {
      try {
        if (edits) localStorage.setItem(key, JSON.stringify(edits))
        else localStorage.removeItem(key)
      } catch {
        // The storage is full or closed. The edits are still in the editor, which asks before the page is left.
      }
    },
  }
}
