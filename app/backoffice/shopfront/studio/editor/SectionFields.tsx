/*
 * Draws the inspector form for one section of the shop design and picks the controls by the
 * section's type. The small binders `field`, `choice` and `check` give a control its value and its
 * change handler; the changes go through `studio.editSection`, which finds the section by id and
 * commits the new design. Duplicating and removing commit a new list of sections instead, as they
 * change the selection too. No field is kept in local state, so an edit shows once the parent
 * passes the new `section`.
 */
import { buildCollectionGroups, type GroupKind } from '../../../../../common/shop/design/collectionGroups'
import {
  chosen,
  MOST_SECTIONS,
  newSectionId,
  SECTION_CHOICES,
  SECTION_TYPE_LABELS,
  type SectionType,
  type ShopDesignSection,
} from '../../../../../common/shop/design/design'
import { Button } from '../../../../ui/controls/Button'
import { Select } from '../../../../ui/controls/Select'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { TextArea } from '../../../../ui/form/TextArea'
import { TextField } from '../../../../ui/form/TextField'
import { useStudio } from '../useStudio'
import { ColourField, FoldOut, MeasureField, plainChoices } from './fields'
import { GalleryField, MediaField } from './MediaFields'

const SORTS = [
  { value: 'name', label: 'Name' },
  { value: 'newest', label: 'Newest' },
  { value: 'price_asc', label: 'Price: low to high' },
  { value: 'price_desc', label: 'Price: high to low' },
]

/**
 * `section` must be the very object that stands in `state.design.sections`: duplicating and
 * removing find it by identity, and a copy with equal fields would match nothing.
 */
export function SectionFields({ section }: { section: ShopDesignSection }) {
  const { studio, state } = useStudio()
  const { sections, theme } = state.design
  const is = (...types: SectionType[]) => types.includes(section.type)
  const edit = (fields: Partial<ShopDesignSection>) => studio.editSection(section.id, fields)
  // Binds a control to one field: `{...field('limit')}` hands it `section.limit`, and its change
  // commits `{ limit: value }`. A prop written after the spread wins, which is how the colour
  // fields show the theme's colour while the section has none of its own.
  const field = <Name extends keyof ShopDesignSection>(name: Name) => ({
    value: section[name],
    onChange: (value: ShopDesignSection[Name]) => edit({ [name]: value }),
  })
  // Like `field`, but the value comes from `chosen`, so it has to stay below the spread or the raw
  // field would replace it. The labels are the bare values, which is why the sort field puts
  // `SORTS` over these options.
  const choice = (name: keyof typeof SECTION_CHOICES) => ({
    ...field(name),
    value: chosen(section, name),
    options: plainChoices<string>(SECTION_CHOICES[name]),
  })
  const check = (name: 'hidden' | 'mobileHidden' | 'mobileImageFirst') => ({
    checked: Boolean(section[name]),
    onChange: (checked: boolean) => edit({ [name]: checked }),
  })
  // Picking the kind that is already in force commits nothing and so keeps `filterValue`. Another
  // kind clears it in the same edit, because the old id was picked from the other kind's groups.
  const filterBy = chosen(section, 'filterBy')

  // Puts the copy right behind its original and selects it in the same commit. The limit on
  // sections is kept by the disabled button, not here.
  function duplicate() {
    // The copy needs an id of its own: `editSection` changes every section with the given id, so a
    // shared one would make both change together. The title is cut to what the heading field
    // allows: 198 characters plus ` copy` make 203, and the last three go.
    const copy = { ...section, id: newSectionId(), title: `${section.title} copy`.slice(0, 200) }
    studio.commit(
      { sections: sections.flatMap(one => (one === section ? [one, copy] : one)) },
      { selectedId: copy.id },
    )
  }
  // Clears the selection as well, since `selectedId` would otherwise name a section that is gone.
  // `commit` remembers the design before it, which the notice relies on.
  const remove = () =>
    studio.commit(
      { sections: sections.filter(one => one !== section) },
      { selectedId: null, notice: 'Section removed. Undo brings it back.' },
    )

  return (
    <>
      <div className="flex items-center justify-between gap-2">
        <h3 className="font-semibold">{SECTION_TYPE_LABELS[section.type]}</h3>
        <Button variant="quiet" size="sm" disabled={sections.length >= MOST_SECTIONS} onClick={duplicate}>
          Duplicate
        </Button>
      </div>
      {is('hero', 'image') && <MediaField section={section} noun="photo" />}
      {is('video') && (
        <>
          <MediaField section={section} noun="poster" />
          <MediaField section={section} noun="video" />
        </>
      )}
      {is('gallery') && <GalleryField section={section} />}
      {!is('spacer') && (
        <>
          <TextField label="Heading" maxLength={200} {...field('title')} />
          <TextField label="Small heading" maxLength={200} {...field('eyebrow')} />
          <TextArea label="Description" maxLength={5000} {...field('text')} />
        </>
      )}
      {is('hero', 'image', 'video') && (
        <>
          <TextField label="Photo description (accessibility)" maxLength={300} {...field('alt')} />
          <div className="grid grid-cols-2 gap-2">
            <Select label="Photo fit" {...choice('imageFit')} />
            <Select label="Photo focus" {...choice('imagePosition')} />
          </div>
        </>
      )}
      {is('hero') && <Select label="Hero layout" {...choice('layout')} />}
      {is('products') && (
        <>
          <Select
            label="Show products by"
            {...choice('filterBy')}
            onChange={kind => kind === filterBy || edit({ filterBy: kind, filterValue: '' })}
          />
          {filterBy !== 'all' && <FilterChoice kind={filterBy} {...field('filterValue')} />}
          <Select label="Sort products" {...choice('sort')} options={SORTS} />
          <MeasureField label="Products to show" min={1} max={24} {...field('limit')} />
        </>
      )}
      {is('collections') && <Select label="Group links by" {...choice('groupBy')} />}
      {is('products', 'collections', 'gallery') && (
        <div className="grid grid-cols-2 items-start gap-2">
          <MeasureField label="Desktop columns" min={1} max={6} {...field('columns')} />
          <Select label="Mobile columns" options={plainChoices<number>([1, 2])} {...field('mobileColumns')} />
        </div>
      )}
      {is('hero', 'text', 'banner', 'image', 'video') && (
        <>
          <TextField label="Button label" maxLength={100} {...field('button')} />
          <TextField
            label="Button link"
            help="#catalog opens all products. Or use a website URL."
            {...field('link')}
          />
        </>
      )}
      <FoldOut open title="Layout & colours">
        <Select label="Text alignment" {...choice('align')} />
        <div className="grid grid-cols-2 gap-2">
          <ColourField
            label="Background"
            {...field('background')}
            value={section.background || theme.background}
          />
          <ColourField label="Text" {...field('foreground')} value={section.foreground || theme.text} />
        </div>
        <Button variant="quiet" onClick={() => edit({ background: '', foreground: '' })}>
          Use store colours
        </Button>
        <div className="grid grid-cols-2 gap-2">
          <MeasureField label="Desktop padding" min={0} max={100} {...field('padding')} />
          <MeasureField label="Mobile padding" min={0} max={60} {...field('mobilePadding')} />
        </div>
      </FoldOut>
      <FoldOut open title="Visibility & mobile">
        <ToggleRow label="Hide this section everywhere" {...check('hidden')} />
        <ToggleRow label="Hide on mobile" {...check('mobileHidden')} />
        {is('hero') && <ToggleRow label="Show photo before text on mobile" {...check('mobileImageFirst')} />}
      </FoldOut>
      <Button variant="danger" onClick={remove}>
        Remove section
      </Button>
    </>
  )
}

/** Also offers what only hidden products have, and a choice that no product has any more. */
function FilterChoice({
  kind,
  value,
  onChange,
}: {
  kind: GroupKind
  value: string
  onChange: (id: string) => void
}) {
  const { collections, products } = useStudio()
  // Only absent collections lead to the fallback; an empty list from the server stays empty. The
  // fallback marks each product as published, so that hidden ones count for the groups too.
  const groups =
    collections?.available[kind] ??
    buildCollectionGroups(
      products.map(product => ({ ...product, shopfront_published: true })),
      kind,
    )
  const options = [
    { value: '', label: 'Choose…' },
    ...groups.map(({ id, name }) => ({ value: id, label: name })),
  ]
  // Keeps a stored value from matching no option: an id `old-tag` that is in no group is added
  // with itself as its label. An unset value already matches the first option.
  if (!options.some(option => option.value === value)) options.push({ value, label: value })
  return <Select label={`Choose ${kind}`} options={options} value={value} onChange={onChange} />
}
