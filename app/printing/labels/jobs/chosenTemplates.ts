import type { BarcodeTemplateV2, SavedTemplate } from '../../../../common/labels/template'
import { deviceSetting } from '../../../foundation/deviceSetting'

/** The designs that this device prints, by hand and by itself, in the order in which they were picked. */
export const chosenTemplateIds = deviceSetting('barcodePrintingV3_selectedTemplateIds', stored =>
  Array.isArray(stored) ? stored.map(String) : [],
)

/** Labels print only from a design that somebody has saved, never from a built-in one. */
export const isSavedTemplate = ({ id }: BarcodeTemplateV2) => /^(?!builtin:)./.test(String(id ?? '').trim())

export const resolveSelectedTemplates = (templates: readonly SavedTemplate[], ids: readonly string[]) =>
  ids.flatMap(id => templates.find(template => String(template.id) === id) ?? [])

/** The chosen designs; where none of them is left, the branch's default. */
export function restoreChosenTemplates(templates: readonly SavedTemplate[]): SavedTemplate[] {
  const chosen = resolveSelectedTemplates(templates, chosenTemplateIds.read())
  const usual = templates.find(template => template.is_default) ?? templates[0]
  return chosen.length === 0 && usual ? [usual] : chosen
}
