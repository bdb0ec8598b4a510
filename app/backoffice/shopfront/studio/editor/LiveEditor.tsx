/*
 * Lays out the editor: a toolbar over the section list, the live preview and the Inspector. All of
 * them work on the studio's one design, so a change made in the preview shows in the fields and
 * the other way round. Panel, preview size and selection are kept in the same state, which lets
 * any part switch to another. The toolbar saves, publishes and steps through the history.
 */
import { useEffect, useRef } from 'react'
import { formatApiDateTime } from '../../../../../common/time/dateDisplay'
import { Button } from '../../../../ui/controls/Button'
import { Choice } from '../../../../ui/controls/Choice'
import { IconButton } from '../../../../ui/controls/IconButton'
import { undo } from '../../../../ui/controls/icons'
import { hasUnsavedChanges, isBusy } from '../studioState'
import { useStudio } from '../useStudio'
import { Inspector } from './Inspector'
import { SectionList } from './SectionList'
import { StorefrontPreview } from './StorefrontPreview'
import { useEditorKeys } from './useEditorKeys'

const SIZES = [
  { value: 'desktop', label: 'Desktop' },
  { value: 'mobile', label: 'Mobile' },
] as const
/**
 * These values are compared with panel to set data-open below, and the Inspector sets 'preview'
 * and 'layers' by name, so a renamed value must change in all these places.
 */
const PANELS = [
  { value: 'layers', label: 'Sections' },
  { value: 'preview', label: 'Live preview' },
  { value: 'style', label: 'Customize' },
] as const

export function LiveEditor() {
  const { studio, state, settings, collections, products } = useStudio()
  const { panel, previewSize } = state
  const panelSwitch = useRef<HTMLDivElement>(null)
  useEditorKeys()
  // On windows up to 999 px wide, a new panel can differ much in height from the last one, and the
  // switch may come from a button at the foot of the Inspector. Scrolling to the panel switch
  // shows the new panel from its top. The effect also runs on the first drawing, and the width is
  // read at each run.
  useEffect(() => {
    if (innerWidth <= 999) panelSwitch.current?.scrollIntoView({ block: 'start', behavior: 'instant' })
  }, [panel])

  // The three areas stay mounted whichever panel is chosen, and data-open only marks the chosen
  // one. State kept inside the preview or the fields therefore survives a switch. groups is
  // undefined until the server has answered. The preview calls the studio's own functions for
  // selecting, editing and uploading, so its edits take the same path as those from the Inspector.
  return (
    <>
      <Toolbar />
      <div ref={panelSwitch} className="studio-narrow-only scroll-mt-32">
        <Choice
          label="Editor panels"
          hideLabel
          options={PANELS}
          value={panel}
          onChange={panel => studio.set({ panel })}
        />
      </div>
      <div className="studio-areas">
        <section aria-label="Page sections" data-open={panel === 'layers'}>
          <SectionList />
        </section>
        <section aria-label="Live preview" data-open={panel === 'preview'} className="overflow-x-clip">
          <p className="flex justify-between gap-2 px-3 py-2 text-xs text-muted">
            <span aria-hidden>● ● ●</span>
            {previewSize === 'mobile' ? 'Phone preview · up to 390 px' : 'Responsive desktop preview'}
            <span aria-hidden>↗</span>
          </p>
          <StorefrontPreview
            editing
            design={state.design}
            store={settings}
            products={products}
            groups={collections?.visible}
            catalogRequest={studio.catalogRequest}
            viewport={previewSize}
            selectedId={state.selectedId}
            mediaBusy={isBusy(state)}
            onSelect={studio.select}
            onEdit={studio.editSection}
            onUploadMedia={studio.pickMedia}
          />
        </section>
        <section aria-label="Customize" data-open={panel === 'style'}>
          <Inspector />
        </section>
      </div>
    </>
  )
}

function Toolbar() {
  const { studio, state, onNavigate } = useStudio()
  // Saving, uploading and the like lock undo, redo and both save buttons, so the design is not
  // swapped under running work. Templates and the preview size stay available; a template chosen
  // during an upload is refused by applyTemplate.
  const busy = isBusy(state)
  const savedAt = state.record?.saved_at
  // A record without saved_at gets the hint instead of a time. Unsaved changes take precedence
  // over both texts.
  const saved = savedAt ? `Saved ${formatApiDateTime(savedAt)}` : 'Choose a section to start'
  // Whether a step is possible is asked of the history at each drawing. Redo uses the undo icon,
  // mirrored by -scale-x-100.
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
      <div className="min-w-44">
        <h2 className="font-semibold">Live editor</h2>
        <p className="text-sm text-muted">{hasUnsavedChanges(state) ? 'Unsaved changes' : saved}</p>
      </div>
      <Choice
        label="Preview size"
        hideLabel
        options={SIZES}
        value={state.previewSize}
        onChange={previewSize => studio.set({ previewSize })}
      />
      <Button variant="ghost" onClick={() => onNavigate('templates')}>
        Templates
      </Button>
      <p className="min-w-36 flex-1 text-sm text-muted">Click a section to edit. Click its text to type.</p>
      <div className="flex flex-wrap gap-2">
        <IconButton
          name="Undo"
          icon={undo}
          disabled={busy || !studio.history.canUndo()}
          onClick={() => studio.step('undo')}
        />
        <IconButton
          name="Redo"
          icon={undo}
          className="-scale-x-100"
          disabled={busy || !studio.history.canRedo()}
          onClick={() => studio.step('redo')}
        />
        <Button variant="quiet" disabled={busy} onClick={() => studio.save('draft')}>
          Save draft
        </Button>
        <Button disabled={busy} onClick={() => studio.save('publish')}>
          {state.isSaving ? 'Saving…' : 'Publish design'}
        </Button>
      </div>
    </div>
  )
}
