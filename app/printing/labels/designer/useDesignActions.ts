import { useRef, useState } from 'react'
import { useStore } from 'zustand'
import { saveTemplateV2 } from '../../../data/labels/templateStore'
import { saveFile } from '../../../documents/files'
import { pickFiles } from '../../../foundation/pickFiles'
import { useTask } from '../../../ui/form/useTask'
import { validateTemplatePageFit } from '../engine/layout/cellGrid'
import type { Editor } from './model/editor'
import { requireCellSize } from './model/sheet'
import { applyTemplateFile, buildTemplateFile, templateFileName } from './model/templateFile'
import { tell, tellFault } from './tell'
import { testPrintDesign } from './testPrintDesign'

export type DesignActions = ReturnType<typeof useDesignActions>

const isAlike = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** What reaches beyond the design in memory: the store, the printer and files. */
export function useDesignActions(editor: Editor, onSaved: () => void) {
  const current = () => editor.store.getState().design
  const opened = current()
  // Beside the design, not in it: an undo to before the first save must not make the next one a second template.
  const identity = useRef({ id: opened.id, created_at: opened.created_at })
  const [saved, setSaved] = useState(opened.id ? opened : undefined)
  const isClean = useStore(editor.store, state => isAlike(state.settled, saved))
  const [saving, printing] = [useTask(), useTask()]

  /** True when what is on the screen is stored. What was changed meanwhile was not sent, and is not. */
  async function save(): Promise<boolean> {
    let isStored = false
    await saving.run(async () => {
      try {
        const sent = current()
        requireCellSize(sent)
        validateTemplatePageFit(sent)
        const { template, serverSaved, error } = await saveTemplateV2({ ...sent, ...identity.current })
        identity.current = { id: template.id, created_at: template.created_at }
        setSaved(sent)
        onSaved()
        isStored = isAlike(sent, current())
        if (serverSaved) tell('Template saved to server')
        else tellFault(`Saved on this device only — server sync failed${error ? `: ${error}` : ''}`)
      } catch (error) {
        tellFault(error, 'Save failed')
      }
    })
    return isStored
  }

  async function importFile() {
    const [file] = await pickFiles({ accept: 'application/json,.json' })
    if (!file) return
    const text = await file.text()
    editor.updateTemplate(applyTemplateFile(current(), text))
    tell('Template imported. Save to keep it on this design.')
  }

  async function exportFile() {
    const text = JSON.stringify(buildTemplateFile(current()), null, 2)
    await saveFile(new Blob([text], { type: 'application/json' }), templateFileName(current()))
    tell('Template exported')
  }

  return {
    isClean,
    isSaving: saving.isBusy,
    isPrinting: printing.isBusy,
    save,
    testPrint: () => printing.run(() => testPrintDesign(current())),
    importFile: () => importFile().catch(error => tellFault(error, 'Could not import that file')),
    exportFile: () => exportFile().catch(error => tellFault(error, 'Could not export the template')),
  }
}
