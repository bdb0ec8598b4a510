/*
 * Draws the panel in which the selected section or the style of the whole store is changed.
 * inspectorTab in the studio's state decides which of the two is shown, and selectedId decides the
 * section. The fields take their values from the current design and send each change back through
 * the studio, so the panel holds no draft of its own. On narrow screens it also offers buttons
 * that switch to the other panels.
 */
import { FONT_STACKS, type FontKey, type ShopDesignTheme } from '../../../../../common/shop/design/design'
import { isShopDesign } from '../../../../../common/shop/design/normalizeShopDesign'
import { Button } from '../../../../ui/controls/Button'
import { Choice } from '../../../../ui/controls/Choice'
import { Select } from '../../../../ui/controls/Select'
import { Slider } from '../../../../ui/controls/Slider'
import { TextArea } from '../../../../ui/form/TextArea'
import { TextField } from '../../../../ui/form/TextField'
import { isBusy } from '../studioState'
import { useStudio } from '../useStudio'
import { ColourField, MeasureField, plainChoices } from './fields'
import { SectionFields } from './SectionFields'

const TABS = [
  { value: 'section', label: 'Section' },
  { value: 'theme', label: 'Store style' },
] as const
const FONTS = plainChoices(Object.keys(FONT_STACKS) as FontKey[]) // the keys of that table

export function Inspector() {
  const { studio, state } = useStudio()
  // Undefined when nothing is selected or the selected section no longer exists; the panel then
  // shows a hint instead of fields.
  const section = state.design.sections.find(one => one.id === state.selectedId)
  // Drawn above and below the fields, so a long form can be left from either end. It only sets
  // panel in the shared state, and LiveEditor reacts to that.
  const waysOut = (toPreview: string) => (
    <div className="studio-narrow-only">
      <div className="flex flex-wrap justify-between gap-2">
        <Button variant="quiet" onClick={() => studio.set({ panel: 'preview' })}>
          {toPreview}
        </Button>
        <Button variant="ghost" onClick={() => studio.set({ panel: 'layers' })}>
          Back to sections
        </Button>
      </div>
    </div>
  )
  // The fieldset locks its fields while the studio is saving or uploading, but the tab choice and
  // the ways out lie outside it and stay usable. The key on SectionFields makes React build new
  // fields for another section, so text held locally by one section's fields does not turn up in
  // those of the next.
  return (
    <div className="grid grid-cols-1 gap-3 p-3">
      {waysOut('← Back to preview')}
      <Choice
        label="What to customize"
        hideLabel
        options={TABS}
        value={state.inspectorTab}
        onChange={inspectorTab => studio.set({ inspectorTab })}
      />
      <fieldset
        disabled={isBusy(state)}
        className="grid min-w-0 grid-cols-1 gap-3 disabled:pointer-events-none"
      >
        {state.inspectorTab === 'theme' ? (
          <StoreStyle />
        ) : section ? (
          <SectionFields key={section.id} section={section} />
        ) : (
          <p className="text-muted">Select a section in the preview or the section list.</p>
        )}
      </fieldset>
      {waysOut('Done — view preview')}
    </div>
  )
}

function StoreStyle() {
  const { studio, state } = useStudio()
  const { theme, announcement, footer } = state.design
  // Gives a control the value and onChange for one theme entry, to be spread into its props. The
  // type parameter ties the two together, so a number field cannot be given the handler of a
  // colour.
  const field = <Name extends keyof ShopDesignTheme>(name: Name) => ({
    value: theme[name],
    // commit receives the whole theme, so the other entries must be copied along. Changing radius
    // to 12 sends { theme: { ...theme, radius: 12 } }; sending the radius alone would leave a
    // theme without colours and font.
    onChange: (value: ShopDesignTheme[Name]) => studio.commit({ theme: { ...theme, [name]: value } }),
  })
  // Announcement and footer lie beside the theme in the design, so they are committed directly and
  // not through field. The restore button stays disabled until the record holds a published
  // design, because restorePublished does not check for one itself.
  return (
    <>
      <h3 className="font-semibold">Make it yours</h3>
      <TextField
        label="Announcement"
        maxLength={200}
        value={announcement}
        onChange={announcement => studio.commit({ announcement })}
      />
      <Select label="Font" options={FONTS} {...field('font')} />
      <div className="grid grid-cols-3 gap-2">
        <ColourField label="Page" {...field('background')} />
        <ColourField label="Cards" {...field('surface')} />
        <ColourField label="Text" {...field('text')} />
        <ColourField label="Accent" {...field('accent')} />
        <ColourField label="Button text" {...field('accentText')} />
      </div>
      <Slider label={`Corner radius · ${theme.radius}px`} hideValue min={0} max={32} {...field('radius')} />
      <MeasureField label="Page width" min={760} max={1600} {...field('width')} />
      <div className="grid grid-cols-2 gap-2">
        <MeasureField label="Desktop spacing" min={8} max={48} {...field('gap')} />
        <MeasureField label="Mobile spacing" min={8} max={28} {...field('mobileGap')} />
      </div>
      <TextArea
        label="Footer message"
        maxLength={500}
        value={footer}
        onChange={footer => studio.commit({ footer })}
      />
      <Button
        variant="quiet"
        disabled={!isShopDesign(state.record?.published)}
        onClick={studio.restorePublished}
      >
        Restore published design
      </Button>
    </>
  )
}
