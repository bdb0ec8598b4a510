/*
 * Builds the form for one element: a header with its actions, the placement, the font where it
 * applies, and a section chosen by type. For a text box that section holds another
 * ElementInspector for one child, so the two components nest as deep as the boxes do. Edits travel
 * the other way: a child's patch is merged into a new elements array, which goes to the change of
 * the box around it. What a child needs to know of its box is handed down as inBox.
 */
import { type ComponentType, type ReactNode, useState } from 'react'
import type { BarcodeTemplateElement, ElementType } from '../../../../../common/labels/template'
import { IconButton } from '../../../../ui/controls/IconButton'
import { close, copy } from '../../../../ui/controls/icons'
import { resolveElementValue } from '../../engine/elementValue'
import { buildSampleTestLabel } from '../../engine/label'
import { applyTextBoxFont, getTextBoxChildren } from '../../engine/layout/textBox'
import { isInlineTextBox, layoutTextBoxChildren } from '../../engine/layout/textBoxLayout'
import { kindOf } from '../elementKinds'
import { fieldsOf } from '../fields'
import { appendChild, copyOfChild, newChildOf, removeChild } from '../model/boxChildren'
import { PREVIEW_BUSINESS } from '../model/previewText'
import { BarcodeSection, QrSection } from './codeSections'
import { FontSection } from './FontSection'
import { ImageSection } from './ImageSection'
import type { Inspected } from './inspected'
import { PlacementSection } from './placeSections'
import { TextBoxSection } from './TextBoxSection'
import {
  CustomTextSection,
  DateSection,
  PriceSection,
  ProductNameSection,
  ProfitSection,
  WarrantySection,
} from './textSections'

/**
 * A text box gets no font section of its own, but a child of another type inside it does.
 */
const WITHOUT_FONT: ElementType[] = ['barcode', 'qrcode', 'image', 'text_box']

/**
 * Types without an entry, such as company_name and item_code, show only the common parts.
 * TextBoxWithChild can be named here before its definition because function declarations are
 * hoisted.
 */
const OWN_SECTION = new Map<ElementType, ComponentType<Inspected>>([
  ['image', ImageSection],
  ['text_box', TextBoxWithChild],
  ['print_date', DateSection],
  ['expiry_date', DateSection],
  ['manufacture_date', DateSection],
  ['custom_text', CustomTextSection],
  ['display_profit_percent', ProfitSection],
  ['warranty', WarrantySection],
  ['product_name', ProductNameSection],
  ['price', PriceSection],
  ['display_price', PriceSection],
  ['barcode', BarcodeSection],
  ['qrcode', QrSection],
])

interface InspectorProps extends Inspected {
  /** The fields for where it stands. A child has none: its box places it. */
  place?: ReactNode
  onDuplicate: () => void
  onRemove: () => void
}

export function ElementInspector({ place, onDuplicate, onRemove, ...inspected }: InspectorProps) {
  // An element without an enabled field shows as enabled, since the check below is given true for
  // an absent value.
  const { element, change } = inspected
  const OwnSection = OWN_SECTION.get(element.type)
  return (
    <>
      <div className="py-2.5">
        <div className="flex items-center">
          <h2 className="min-w-0 flex-1 truncate text-md font-semibold">{kindOf(element.type).label}</h2>
          <IconButton name="Duplicate" icon={copy} onClick={onDuplicate} />
          <IconButton name="Remove" icon={close} onClick={onRemove} />
        </div>
        {fieldsOf(element, change).check('Enabled', 'enabled', true)}
      </div>
      {place ?? <PlacementSection {...inspected} />}
      {!WITHOUT_FONT.includes(element.type) && <FontSection {...inspected} />}
      {OwnSection && <OwnSection {...inspected} />}
    </>
  )
}

/** Below a box's own section stands a second inspector, for the chosen child. */
function TextBoxWithChild(inspected: Inspected) {
  const { element: box, template, change, inBox } = inspected
  const [chosenId, choose] = useState<string>()
  const children = getTextBoxChildren(box)
  // The first child stands in when none was chosen or the chosen one is gone. An empty box leaves
  // this undefined, and no second inspector is drawn.
  const child = children.find(({ id }) => id === chosenId) ?? children[0]
  // Layout and the box's section work on this copy with the resolved children, while appendChild,
  // removeChild and applyTextBoxFont are given the box as it came.
  const normalised = { ...box, elements: children }
  const label = buildSampleTestLabel(template)
  // A box that is itself a child is laid out at the size its own box gave it, which overrides its
  // stored width and height. At the top level inBox is absent, and spreading undefined changes
  // nothing.
  const laidOut = layoutTextBoxChildren({ ...normalised, ...inBox?.size }, one =>
    resolveElementValue(one, label, PREVIEW_BUSINESS),
  )
  // Undefined when the layout returns no entry for the child, and then no size is passed down
  // either.
  const placed = laidOut.find(({ id }) => id === child?.id)

  function append(added: BarcodeTemplateElement) {
    change(appendChild(box, added))
    // Chosen by id, before the box has come back with the new child. Until it does, the lookup
    // above falls back to the first child.
    choose(added.id)
  }

  // A child's patch finds its target by identity, which works because child was taken from this
  // same children array. The key on the inner inspector gives each child fresh state, so a choice
  // made inside one nested box does not carry over to another.
  return (
    <>
      <TextBoxSection
        {...inspected}
        element={normalised}
        chosenId={child?.id}
        onChoose={choose}
        onAdd={type => append(newChildOf(box, type))}
      />
      {child && (
        <div className="mb-3 border-l-2 border-accent pl-2.5">
          <ElementInspector
            key={child.id}
            element={child}
            template={template}
            change={patch =>
              change({ elements: children.map(one => (one === child ? { ...one, ...patch } : one)) })
            }
            inBox={{
              depth: (inBox?.depth ?? 0) + 1,
              size: placed && { width: placed.width, height: placed.height },
              isInline: isInlineTextBox(normalised),
              // Goes to the change of the box, not to that of the child, because the result is a
              // patch for the box.
              applyFont: () => change(applyTextBoxFont(box, child)),
            }}
            onDuplicate={() => append(copyOfChild(child))}
            onRemove={() => change(removeChild(box, child))}
          />
        </div>
      )}
    </>
  )
}
