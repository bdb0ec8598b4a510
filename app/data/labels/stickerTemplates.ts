/*
 * Lists and changes the barcode sticker templates of a branch as records on the device. Rows are
 * passed through `completeStickerTemplate` wherever their values count, so a stored row may lack
 * fields. Each change runs in one `saveRecords` callback, which finds its template by key, refuses
 * what is not allowed and then writes. Saving and choosing a default both clear the mark on the
 * other templates first, and the default itself cannot be deleted, so another must be chosen
 * before.
 */
import { completeStickerTemplate, type StickerTemplate } from '../../../common/labels/stickerTemplate'
import { Refusal } from '../../../common/refusal'
import { keyOf } from '../records/links'
import { listRecords } from '../records/listRecords'
import { type Records, saveRecords } from '../records/saveRecords'

export const STICKER_TEMPLATES = 'barcode_sticker_settings'

export type ListedStickerTemplate = StickerTemplate & { key: string }

type Given = NonNullable<Parameters<typeof completeStickerTemplate>[0]>

/** The branch's first-generation templates: the default, then the others by name. */
export async function getTemplatesLocal(): Promise<ListedStickerTemplate[]> {
  return (await listRecords(STICKER_TEMPLATES))
    .map(record => ({ ...completeStickerTemplate(record), key: keyOf(record) }))
    .sort(
      (a, b) => Number(b.is_default) - Number(a.is_default) || a.template_name.localeCompare(b.template_name),
    )
}

/** With a key, the given fields of that template change and the others stay. */
export function saveTemplateLocal(given: Given, key?: string): Promise<void> {
  return saveRecords(async records => {
    const stored = key ? await requireTemplate(records, key) : undefined
    // Given fields win over stored ones, and defaults fill the rest, so the checks below see the
    // whole template as it will be.
    const template = completeStickerTemplate({ ...stored, ...given })
    if (!template.template_name) throw new Refusal('Template name is required')
    if (template.is_default) await clearDefault(records, stored && keyOf(stored))
    // An update writes only fields that the caller named, but with their completed values: ' Shelf
    // ' is stored as 'Shelf'. Defaults filled in for other fields are not written to the stored
    // row.
    const changed = Object.entries(template).filter(([field]) => field in given)
    const changes: Partial<StickerTemplate> = Object.fromEntries(changed)
    if (!stored) await records.create(STICKER_TEMPLATES, template)
    else if (changed.length > 0) await records.update(STICKER_TEMPLATES, stored, changes)
  })
}

export function setDefaultTemplateLocal(key: string): Promise<void> {
  return saveRecords(async records => {
    const stored = await requireTemplate(records, key)
    await clearDefault(records, keyOf(stored))
    await records.update(STICKER_TEMPLATES, stored, { is_default: true })
  })
}

export function deleteTemplateLocal(key: string): Promise<void> {
  return saveRecords(async records => {
    const stored = await requireTemplate(records, key)
    if (completeStickerTemplate(stored).is_default) throw new Refusal('Cannot delete default template')
    await records.remove(STICKER_TEMPLATES, stored)
  })
}

async function requireTemplate(records: Records, key: string) {
  const stored = await records.get(STICKER_TEMPLATES, key)
  if (!stored) throw new Refusal('Template not found')
  return stored
}

async function clearDefault(records: Records, except: string | undefined): Promise<void> {
  // Goes through all templates and not just the first default found, so several marked ones are
  // all cleared. Those without the mark are not written, which spares needless changes.
  for (const other of await records.list(STICKER_TEMPLATES)) {
    if (keyOf(other) === except || !completeStickerTemplate(other).is_default) continue
    await records.update(STICKER_TEMPLATES, other, { is_default: false })
  }
}
