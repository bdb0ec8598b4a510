/*
 * Holds the four text fields that say what a product is, each a SuggestField tied to the shared
 * form store. What is typed goes into the store at once, and a picked suggestion may also move the
 * focus on. The fields build on each other: the category narrows the item names suggested, and the
 * item name narrows the varieties. A category is held twice, as typed text and as an id, and
 * leaving its field brings the two back together.
 */
import { plainText } from '../../../../common/text/cleanText'
import { entityRefId, matchesEntityRef } from '../../../data/records/shopRows'
import { focusEntry } from '../state/enterOrder'
import { type ProductFormState, useProductForm, useProductFormStore } from '../state/store'
import { contains, suggestNames, suggestVarieties } from '../suggestions/textSuggestions'
import { SuggestField } from './SuggestField'

type Category = ProductFormState['categories'][number]

const Required = () => <span className="text-bad"> *</span>

/**
 * Each option hands its own label to pick, so what is shown is exactly what gets stored.
 */
const optionsOf = (texts: readonly string[], pick: (text: string) => void) =>
  texts.map(label => ({ label, pick: () => pick(label) }))

/**
 * Both sides go through plainText before they are compared. A blank name finds nothing, so an
 * empty field cannot match a category that has no name. Among categories of the same name the
 * first one wins.
 */
const findNamed = (categories: readonly Category[], name: string) =>
  name.trim()
    ? categories.find(({ category_name }) => plainText(category_name) === plainText(name))
    : undefined

export function BrandField() {
  const form = useProductFormStore()
  const { brand, kept, known } = useProductForm('brand', 'kept', 'known')
  const setBrand = (brand: string) => form.setState({ brand })
  function suggest() {
    const query = plainText(brand)
    // An empty query is part of every key and so lists all brands. Until the known texts are
    // there, the list is empty.
    const found = known?.index.brands.list().filter(({ key }) => key.includes(query)) ?? []
    return {
      options: optionsOf(
        found.map(({ text }) => text),
        setBrand,
      ),
    }
  }
  return (
    <SuggestField
      entry="brand"
      label="BRAND"
      placeholder="Brand"
      value={brand}
      kept={kept.brand}
      onChange={setBrand}
      onClear={brand !== '' && (() => setBrand(''))}
      suggest={suggest}
    />
  )
}

export function CategoryField() {
  const form = useProductFormStore()
  const { categoryQuery, kept, categoryId, categories, fieldSettings } = useProductForm(
    'categoryQuery',
    'kept',
    'categoryId',
    'categories',
    'fieldSettings',
  )
  // Text and id are set in one step, so that no other field sees the new name with the old id.
  const choose = (category: Category) =>
    form.setState({ categoryQuery: category.category_name ?? '', categoryId: entityRefId(category) })
  const optionOf = (category: Category) => ({
    label: category.category_name ?? '',
    // The store must have the choice before the focus moves, because moving it runs the onBlur
    // below, which reads the store.
    pick() {
      choose(category)
      focusEntry(form, 'productName')
    },
  })
  return (
    <SuggestField
      entry="category"
      label={<>CATEGORY{fieldSettings.requireCategory && <Required />}</>}
      placeholder="Search category…"
      value={categoryQuery}
      kept={kept.categoryQuery}
      onChange={categoryQuery => form.setState({ categoryQuery })}
      onClear={
        Boolean(categoryQuery || categoryId) && (() => form.setState({ categoryQuery: '', categoryId: '' }))
      }
      onBlur={() => {
        // Read from the store, not from the render: after "sna" is typed and "Snacks" picked, the
        // blur comes before the next render, whose categoryQuery would still be "sna" and would
        // count as a new name.
        const typed = form.getState().categoryQuery
        const named = findNamed(categories, typed)
        // A name typed in full counts like a pick: the field takes the stored spelling and the id
        // comes with it.
        if (named) choose(named)
        // A new name: the items of the category before would be suggested for it.
        else if (typed.trim()) form.setState({ categoryId: '' })
      }}
      suggest={() => ({
        options: categories
          .filter(({ category_name }) => category_name && contains(category_name, categoryQuery))
          .map(optionOf),
      })}
    />
  )
}

export function ItemNameField() {
  const form = useProductFormStore()
  const { productName, kept, known, categories, categoryId, categoryQuery } = useProductForm(
    'productName',
    'kept',
    'known',
    'categories',
    'categoryId',
    'categoryQuery',
  )
  // The id decides. The text is looked up only when no category matches the id.
  const category =
    categories.find(one => matchesEntityRef(one, categoryId)) ?? findNamed(categories, categoryQuery)

  // A variety already entered survives only if it was used with the picked name. With "Large"
  // entered, picking an item that was sold as "Large" keeps it, and any other item empties it. It
  // is emptied too while the known texts are not there yet.
  function pick(name: string) {
    const { variantName, fieldSettings } = form.getState()
    const hasVariety = known?.index
      .usedWithName(name, 'variant_name')
      .some(({ key }) => key === plainText(variantName))
    form.setState({ productName: name, variantName: hasVariety ? variantName : '' })
    // With the variety field switched off in the settings there is nothing to focus there, so the
    // quantity is next.
    focusEntry(form, fieldSettings.variety ? 'variety' : 'quantity')
  }
  function suggest() {
    // A category can be referred to by either of two ids, so both are passed on. The Set drops the
    // second when they are equal.
    const ids = category ? [...new Set([entityRefId(category), category.local_id])] : []
    const { texts, hint } = suggestNames(known?.index, productName, ids)
    return { options: optionsOf(texts, pick), hint }
  }
  return (
    <SuggestField
      entry="productName"
      label={
        <>
          Item Name
          <Required />
        </>
      }
      placeholder={
        category ? 'Category suggestions — 3+ letters search all' : 'Type 3+ letters to search all items'
      }
      value={productName}
      kept={kept.productName}
      onChange={productName => form.setState({ productName })}
      onClear={productName !== '' && (() => form.setState({ productName: '' }))}
      onFocus={() => form.setState({ moneyPadField: null })}
      suggest={suggest}
    />
  )
}

export function VarietyField() {
  const form = useProductFormStore()
  const { variantName, productName, known } = useProductForm('variantName', 'productName', 'known')
  const setVariety = (variantName: string) => form.setState({ variantName })
  // Picking ends the naming part and leads to the quantity; typing goes through setVariety alone
  // and leaves the focus where it is.
  function pick(variety: string) {
    setVariety(variety)
    focusEntry(form, 'quantity')
  }
  function suggest() {
    // The item name goes along because the varieties are suggested for that item first.
    const { texts, hint } = suggestVarieties(known?.index, variantName, productName)
    return { options: optionsOf(texts, pick), hint }
  }
  return (
    <SuggestField
      entry="variety"
      label="Variety Name"
      placeholder={
        productName.trim() ? 'For this item — 3+ letters search all varieties' : 'Select item name first'
      }
      value={variantName}
      onChange={setVariety}
      onClear={variantName !== '' && (() => setVariety(''))}
      onFocus={() => form.setState({ moneyPadField: null })}
      suggest={suggest}
    />
  )
}
