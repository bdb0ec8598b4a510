/*
 * Draws the bar above the label designer: the way back, the template name, the tool buttons and
 * the two ways to save. What it shows of the design and its undo steps comes from the editor
 * through useSettled, while the busy flags and the commands come from actions. The same block of
 * tools stands in the bar when there is room, and otherwise folds into a row below it. The back
 * button goes through leavePage, whereas Save & Close waits for the save and calls onClose itself.
 */
import { useState } from 'react'
import { NEW_TEMPLATE } from '../../../../common/labels/factories'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { IconButton } from '../../../ui/controls/IconButton'
import { back, download, more, print, undo, upload } from '../../../ui/controls/icons'
import { TextField } from '../../../ui/form/TextField'
import { useKeptText } from '../../../ui/form/useKeptText'
import { leavePage } from '../../../ui/layers/unsavedWork'
import type { Editor } from './model/editor'
import { gridOf } from './model/sheet'
import type { DesignActions } from './useDesignActions'
import { useSettled } from './useSettled'

interface DesignerHeaderProps {
  editor: Editor
  actions: DesignActions
  isWide: boolean
  /**
   * Reached in two ways: handed to leavePage by the back button, or called directly once
   * actions.save() resolves to a truthy value. A falsy result keeps the designer open.
   */
  onClose: () => void
}

export function DesignerHeader({ editor, actions, isWide, onClose }: DesignerHeaderProps) {
  const { design, canUndo, canRedo } = useSettled(editor)
  // For the text on the Save button isSaving is looked at first, so a running save reads "Saving…"
  // even if the design counts as clean. Either flag disables that button.
  const { isSaving, isClean, isPrinting } = actions
  // Matters only while isWide is false. Widening does not reset it, so tools that were unfolded
  // show again when the layout narrows.
  const [showsTools, setShowsTools] = useState(false)
  // True only while the name is exactly NEW_TEMPLATE. The result is spread onto the text field
  // first, so the label, value and onChange written after it win over props of the same name.
  const typeOver = useKeptText(design.template_name === NEW_TEMPLATE)
  // Kept in a constant because it has two possible places below. Their conditions exclude each
  // other, so the buttons are never on the page twice.
  const tools = (
    <div className="flex flex-wrap items-center gap-1">
      <Button
        variant="ghost"
        className="ui-btn--icon"
        aria-label="Undo"
        title="Undo (Ctrl+Z)"
        disabled={!canUndo}
        onClick={editor.undo}
      >
        <Icon of={undo} />
      </Button>
      <Button
        variant="ghost"
        className="ui-btn--icon"
        aria-label="Redo"
        title="Redo (Ctrl+Y)"
        disabled={!canRedo}
        onClick={editor.redo}
      >
        <Icon of={undo} className="-scale-x-100" />
      </Button>
      <Button variant="ghost" title="Apply a template JSON file to this design" onClick={actions.importFile}>
        <Icon of={upload} className="max-xl:hidden" />
        Import
      </Button>
      <Button variant="ghost" title="Download this template as JSON" onClick={actions.exportFile}>
        <Icon of={download} className="max-xl:hidden" />
        Export
      </Button>
      <Button
        variant="ghost"
        title={`Print ${gridOf(design).slots.length} selected sample cells`}
        disabled={isPrinting}
        onClick={actions.testPrint}
      >
        <Icon of={print} className="max-xl:hidden" />
        {isPrinting ? 'Printing…' : 'Test Print'}
      </Button>
    </div>
  )
  return (
    <div className="flex flex-wrap items-center gap-2 border-b border-line px-3 py-2">
      <div className="flex min-w-0 flex-1 items-center gap-2 max-sm:basis-full">
        <IconButton name="Back to templates" icon={back} iconSize={20} onClick={() => leavePage(onClose)} />
        <TextField
          {...typeOver}
          label="Template name"
          hideLabel
          placeholder="Template name"
          className="max-w-md flex-1"
          value={design.template_name}
          onChange={template_name => editor.updateTemplate({ template_name })}
        />
      </div>
      {isWide ? (
        tools
      ) : (
        <Button
          variant="ghost"
          className="mr-auto px-2"
          aria-expanded={showsTools}
          onClick={() => setShowsTools(!showsTools)}
        >
          <Icon of={more} />
          More tools
        </Button>
      )}
      <Button
        variant="quiet"
        className="min-w-20"
        title="Save (Ctrl+S)"
        disabled={isSaving || isClean}
        onClick={actions.save}
      >
        {isSaving ? 'Saving…' : isClean ? 'Saved' : 'Save'}
      </Button>
      <Button onClick={async () => (await actions.save()) && onClose()}>Save & Close</Button>
      {!isWide && showsTools && <div className="basis-full">{tools}</div>}
    </div>
  )
}
