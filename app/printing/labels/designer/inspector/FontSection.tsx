/*
 * Renders the inspector's font controls for one element: family, size, colour, bold, italic,
 * alignment and background. Nothing is held here; each control shows a value from `element` and
 * reports an edit through `change` as a patch of the fields concerned. `inBox`, present for the
 * child of a text box, changes what is offered: the size label, a button that applies the style to
 * the whole box, and whether alignment appears. `Background` is exported because the text box
 * section shows the same pair of controls.
 */
import { TEMPLATE_FONT_FAMILIES } from '../../../../../common/labels/catalogues'
import type { BarcodeTemplateElement } from '../../../../../common/labels/template'
import { Button } from '../../../../ui/controls/Button'
import { Choice } from '../../../../ui/controls/Choice'
import { Select } from '../../../../ui/controls/Select'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { isAutoFitElement } from '../../engine/layout/element'
import { resolveLabelFontFamily } from '../../engine/layout/fonts'
import { fieldsOf, Group, Hint } from '../fields'
import type { Inspected } from './inspected'

/**
 * Gives an option in the family list its own typeface. The caller passes a copy of the element
 * with `font_family` replaced, so resolving it yields the face of that option and not of the
 * current choice.
 */
const faceOf = (element: BarcodeTemplateElement) => ({ fontFamily: resolveLabelFontFamily(element, '') })
const SIDES = (['left', 'center', 'right'] as const).map(value => ({ value, label: value }))

export function FontSection({ element, change, inBox }: Inspected) {
  const field = fieldsOf(element, change)
  // The label says "Max" where the figure is a ceiling: for the child of a box, and for an element
  // that fits its text by itself. Both cases write the same `font_size` field.
  const sizeLabel = inBox || isAutoFitElement(element) ? 'Max size (pt)' : 'Size (pt)'
  return (
    <Group title="Font and style">
      <Hint>
        For Sinhala/Tamil use <b>Noto Sans Sinhala</b> or <b>Noto Sans Tamil</b> with{' '}
        <b>Send as → 4. ZPL Image</b>.
      </Hint>
      <Select
        label="Font Family"
        className="col-span-full"
        options={TEMPLATE_FONT_FAMILIES.map(font_family => ({
          value: font_family,
          label: font_family === 'Arial' ? 'Arial (compatible)' : font_family,
          style: faceOf({ ...element, font_family }),
        }))}
        value={element.font_family ?? 'Arial'}
        onChange={font_family => change({ font_family })}
      />
      {field.number(sizeLabel, 'font_size', { absent: 14, empty: 12, whole: true })}
      {field.color('Color', 'color', '#000000')}
      <ToggleRow
        label="Bold"
        checked={element.font_weight === 'bold'}
        onChange={on => change({ font_weight: on ? 'bold' : 'normal' })}
      />
      <ToggleRow
        label="Italic"
        checked={element.font_style === 'italic'}
        onChange={on => change({ font_style: on ? 'italic' : 'normal' })}
      />
      {inBox && (
        <Button
          variant="quiet"
          className="col-span-full whitespace-normal py-2 text-sm"
          onClick={inBox.applyFont}
        >
          Apply this font/style to all text in this box
        </Button>
      )}
      {!inBox?.isInline && (
        <Choice
          label="Align"
          className="col-span-full"
          options={SIDES}
          value={element.text_align ?? null}
          onChange={text_align => change({ text_align })}
        />
      )}
      <Background element={element} change={change} />
    </Group>
  )
}

/**
 * The colour field exists only while `show_background` is truthy, so ticking the box brings it up
 * on the next render. It needs no more than `element` and `change`, which lets a caller without
 * the rest of `Inspected` use it.
 */
export function Background({ element, change }: Pick<Inspected, 'element' | 'change'>) {
  const field = fieldsOf(element, change)
  return (
    <>
      {field.check('Show background', 'show_background')}
      {element.show_background && field.color('Background color', 'background_color', '#ffffff')}
    </>
  )
}
