import { useEffect, useRef, useState } from 'react'
import type { SavedTemplate } from '../../../../../common/labels/template'
import { getTemplatesV2 } from '../../../../data/labels/templateStore'
import { onAppEvent } from '../../../../foundation/events'
import {
  chosenTemplateIds,
  isSavedTemplate,
  resolveSelectedTemplates,
  restoreChosenTemplates,
} from '../chosenTemplates'

export type LabelTemplates = ReturnType<typeof useLabelTemplates>

/** Nobody waits longer for a design that may be the same. */
const LONGEST_WAIT_MS = 2_000

const choose = (templates: readonly SavedTemplate[]) => chosenTemplateIds.write(templates.map(({ id }) => id))

/** The branch's designs, from the device's copy at once and from the server after it, and those that are to print. */
export function useLabelTemplates() {
  const [all, setAll] = useState<SavedTemplate[]>()
  const chosen = resolveSelectedTemplates(all ?? [], chosenTemplateIds.use())
  /** The server's list comes late, and must not choose again what somebody has just taken out. */
  const isPicked = useRef(false)

  useEffect(() => {
    let newest = 0
    function load(): void {
      const mine = ++newest
      isPicked.current = false
      function take(listed: SavedTemplate[]): void {
        if (mine !== newest) return
        const saved = listed.filter(isSavedTemplate)
        if (saved.length > 0 && !isPicked.current) choose(restoreChosenTemplates(saved))
        setAll(saved)
      }
      getTemplatesV2({ preferCache: true, onRefresh: take }).then(take, error => {
        console.error('[V3] loadTemplates:', error)
        take([])
      })
    }
    load()
    const stop = onAppEvent('scopeChanged', load)
    return () => {
      newest += 1
      stop()
    }
  }, [])

  /** The chosen designs as the branch has them now: somebody may have changed one since this screen was opened. */
  async function readChosenAgain(): Promise<SavedTemplate[]> {
    const wait = new Promise(resolve => setTimeout(resolve, LONGEST_WAIT_MS))
    const listed = await Promise.race([
      getTemplatesV2(),
      wait.then(() => getTemplatesV2({ preferCache: true })),
    ])
    if (listed.length > 0) setAll(listed.filter(isSavedTemplate))
    return chosen.map(design => listed.find(({ id }) => id === design.id) ?? design)
  }

  const [first] = chosen
  return {
    /** Undefined until they are read. */
    all,
    chosen,
    readChosenAgain,
    summary:
      chosen.length > 1
        ? `${chosen.length} templates`
        : first
          ? first.template_name || 'Template'
          : 'No template',
    toggle(template: SavedTemplate) {
      isPicked.current = true
      choose(chosen.includes(template) ? chosen.filter(other => other !== template) : [...chosen, template])
    },
  }
}
