/*
 * Shows the label designs as a row of toggle buttons, each with a preview of the first product's
 * label or a sample. Which designs are chosen comes in with the templates, and a press only
 * reports the design to onToggle. Chosen designs stand first, in the order they were chosen,
 * followed by the rest.
 */
import { useMemo } from 'react'
import type { SavedTemplate } from '../../../../../common/labels/template'
import type { LabelProduct } from '../../../../data/stickers/pendingStickers'
import { classes } from '../../../../ui/classes'
import { Icon } from '../../../../ui/controls/Icon'
import { check, plus } from '../../../../ui/controls/icons'
import { LabelCellPreview } from '../../designer/LabelCellPreview'
import { mapProductToV2Label } from '../../engine/label'
import type { LabelTemplates } from './useLabelTemplates'

interface TemplateStripProps {
  templates: LabelTemplates
  /** Whose label the cards show; without one, a sample. */
  product: LabelProduct | undefined
  businessName: string
  isLocked: boolean
  onToggle: (template: SavedTemplate) => void
}

export function TemplateStrip({ templates, product, businessName, isLocked, onToggle }: TemplateStripProps) {
  const { all, chosen } = templates
  // Mapped once for the whole strip and kept until the product changes, so the previews share one
  // label. Without a product it stays undefined and the previews fall back to their sample.
  const label = useMemo(() => product && mapProductToV2Label(product), [product])
  // An undefined list has not been read yet, so the advice to create a design waits for a list
  // that is known to be empty.
  if (all?.length === 0) {
    return (
      <p className="rounded-control bg-warn-soft px-3 py-2.5 text-sm">
        Print is available after you <strong>save a label design</strong>. Open Designer in the page header to
        create one.
      </p>
    )
  }
  // Disabling the fieldset disables the buttons inside it, so isLocked needs no check in the click
  // handler.
  return (
    <fieldset aria-label="Label templates to print" className="min-w-0" disabled={isLocked}>
      <legend className="ui-field__label mb-1">Label design</legend>
      <div className="flex min-h-30 gap-2 overflow-x-auto p-0.5">
        {[...new Set([...chosen, ...(all ?? [])])].map(template => {
          // Compared by object identity, as is the Set above: with C chosen out of A, B and C, the
          // strip reads C, A, B. A copy of a design would appear twice and the second one as not
          // selected.
          const isChosen = chosen.includes(template)
          const name = template.template_name || 'Template'
          return (
            <button
              key={template.id}
              type="button"
              aria-pressed={isChosen}
              className={classes(
                'relative grid w-33 flex-none grid-cols-1 gap-0.5 rounded-control border p-2 text-left text-xs',
                isChosen ? 'border-accent bg-accent-light' : 'border-line',
              )}
              onClick={() => onToggle(template)}
            >
              <span className="grid h-16 place-items-center">
                <LabelCellPreview template={template} item={label} businessName={businessName} />
              </span>
              <span className="truncate font-semibold">{name}</span>
              {template.is_default && <span className="sr-only">, default,</span>}
              <span className="flex items-center gap-1">
                <Icon of={isChosen ? check : plus} size={12} />
                {isChosen ? 'Selected' : 'Select'}
              </span>
            </button>
          )
        })}
      </div>
    </fieldset>
  )
}
