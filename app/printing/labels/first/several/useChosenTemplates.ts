/*
 * Keeps this device's choice of label templates in step with the live list of those that exist.
 * Only keys are stored, and `pick` turns them back into templates on each render. Once the list
 * has loaded, and whenever it changes, the effect writes back the keys that still match, or the
 * first template's when none does.
 */
import { useEffect } from 'react'
import {
  getTemplatesLocal,
  type ListedStickerTemplate,
  STICKER_TEMPLATES,
} from '../../../../data/labels/stickerTemplates'
import { deviceSetting } from '../../../../foundation/deviceSetting'
import { readSetting } from '../../../../foundation/settingsStore'
import { useLive } from '../../../../storage/live/useLive'

const chosenKeys = deviceSetting('barcodePrintingV2_selectedTemplateIds', stored => {
  if (Array.isArray(stored)) return stored.map(String)
  // Once only one could be chosen, under a key of its own.
  const older = stored === undefined ? null : readSetting('barcodePrintingV2_selectedTemplateId')
  return older ? [older] : []
})

/**
 * Walks the keys, not the templates, which keeps the order of picking. A key whose template is
 * gone yields an empty array and so vanishes.
 */
const pick = (all: readonly ListedStickerTemplate[], keys: readonly string[]) =>
  keys.flatMap(key => all.find(template => template.key === key) ?? [])

const choose = (templates: readonly ListedStickerTemplate[]) =>
  chosenKeys.write(templates.map(({ key }) => key))

/** The branch's first-generation templates, and those that this device prints, in the order they were picked. */
export function useChosenTemplates() {
  const { data: all } = useLive([STICKER_TEMPLATES], getTemplatesLocal)
  const chosen = pick(all ?? [], chosenKeys.use())
  useEffect(() => {
    // Until the list has loaded no key would match, and writing then would wipe the stored choice.
    if (!all) return
    const kept = pick(all, chosenKeys.read())
    choose(kept.length > 0 ? kept : all.slice(0, 1))
  }, [all])
  return {
    all: all ?? [],
    chosen,
    // A new pick goes to the end. Taking away the last one leaves none chosen until the list next
    // changes.
    toggle: (template: ListedStickerTemplate) =>
      choose(chosen.includes(template) ? chosen.filter(other => other !== template) : [...chosen, template]),
  }
}
