/*
 * Lets the user pick tags in use across the catalogue, type new ones and remove chosen ones. The
 * form holds the chosen tags and the text being typed, and tags are compared without regard to
 * case. Saving does not write the chosen list as it stands: it works out what was added and
 * removed since opening and applies that to the product's latest tags.
 */
import { type KeyboardEvent, useMemo, useState } from 'react'
import { type Product, productIds } from '../../../../data/products/product'
import { updateLocalProduct } from '../../../../data/products/productWrites'
import { Button } from '../../../../ui/controls/Button'
import { Chip } from '../../../../ui/controls/Chip'
import { FormDialog } from '../../../../ui/form/FormDialog'
import { TextField } from '../../../../ui/form/TextField'
import { useForm } from '../../../../ui/form/useForm'
import { useCatalogue } from '../../catalogueState'
import { parseProductTags } from '../../productMarks'

const isSameTag = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

/**
 * The tags that are not among `others`, in their old order. Saving uses it both ways round, to
 * find the removed tags and the added ones.
 */
const without = (tags: string[], others: string[]) =>
  tags.filter(tag => !others.some(other => isSameTag(other, tag)))

/**
 * Runs of white space shrink to one space and commas separate tags. With ['New'] and 'red,  dark
 * blue', the parser is given 'New', 'red' and ' dark blue'.
 */
const withTyped = (tags: string[], typed: string) =>
  parseProductTags([...tags, ...typed.replace(/\s+/g, ' ').split(',')])

/** The tags of one product, from those in use or new ones. */
export function TagsDialog({ product, onClose }: { product: Product; onClose: () => void }) {
  const products = useCatalogue(state => state.products)
  // Gathers the tags of all listed products and parses the joined list once more. Memoised because
  // it walks the whole catalogue, and typing renders the dialog at each key.
  const available = useMemo(
    () => parseProductTags(products?.flatMap(({ tags }) => (tags ? parseProductTags(tags) : []))),
    [products],
  )
  // Frozen at opening, because `product` is read live. If this followed it, a tag added on another
  // device would look like one the user had removed.
  const [opened] = useState(() => parseProductTags(product.tags))
  const form = useForm({
    initial: { tags: opened, typed: '' },
    save({ tags, typed }) {
      // A tag that was typed and not yet added is meant too.
      const chosen = withTyped(tags, typed)
      // Another device may have changed the others meanwhile.
      const latest = parseProductTags((products?.find(({ id }) => id === product.id) ?? product).tags)
      // Say A and B were there at opening, the user drops B and adds C, and another device has
      // added D. The removed tags are [B], so `kept` is [A, D] out of [A, B, D]. Adding the new
      // [C] stores A, D, C.
      const kept = without(latest, without(opened, chosen))
      return updateLocalProduct(productIds(product)[0], {
        tags: parseProductTags([...kept, ...without(chosen, opened)]),
      })
    },
    failure: 'Failed to update tags',
  })
  const { tags, typed } = form.values
  const isChosen = (tag: string) => tags.some(other => isSameTag(other, tag))
  // Removal compares without case, so tapping 'Sale' also takes out a chosen 'sale'.
  const toggle = (tag: string) =>
    form.set({ tags: isChosen(tag) ? tags.filter(other => !isSameTag(other, tag)) : [...tags, tag] })
  const add = () => form.set({ tags: withTyped(tags, typed), typed: '' })

  // Preventing the default keeps the comma out of the field and stops Enter from submitting a form
  // around it. Commas that are pasted in are split by `withTyped`.
  function addByKey(event: KeyboardEvent) {
    if (event.key !== 'Enter' && event.key !== ',') return
    event.preventDefault()
    add()
  }

  return (
    <FormDialog title="Select Tags" about={product.product_name} saveLabel="Save Tags" {...{ form, onClose }}>
      <fieldset
        aria-label="Existing tags"
        className="flex max-h-48 min-w-0 flex-wrap gap-2 overflow-y-auto p-0.5"
      >
        {available.length === 0 && <p className="text-sm text-muted">No existing tags yet.</p>}
        {available.map(tag => (
          <Chip key={tag} on={isChosen(tag)} onClick={() => toggle(tag)}>
            {tag}
          </Chip>
        ))}
      </fieldset>
      <div className="flex gap-2">
        <TextField
          label="Add custom tag"
          hideLabel
          placeholder="Add custom tag"
          autoComplete="off"
          className="min-w-0 flex-1"
          onKeyDown={addByKey}
          {...form.field('typed')}
        />
        <Button variant="quiet" className="h-field" onClick={add}>
          Add
        </Button>
      </div>
      {tags.length > 0 && (
        <fieldset aria-label="Selected tags" className="flex min-w-0 flex-wrap gap-2">
          {tags.map(tag => (
            <Button
              key={tag}
              size="sm"
              variant="accent-soft"
              title="Tap to remove"
              className="max-w-full"
              onClick={() => toggle(tag)}
            >
              <span className="truncate">{tag}</span> ×
            </Button>
          ))}
        </fieldset>
      )}
    </FormDialog>
  )
}
