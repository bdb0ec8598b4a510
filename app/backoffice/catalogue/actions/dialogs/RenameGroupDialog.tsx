/*
 * Gives all products of a name group the same new name in one write. The group comes from the
 * caller as it was when the dialog opened, and the live catalogue is used to drop the members that
 * have since been deleted. The count shown and the write both use that reduced list.
 */
import { useMemo } from 'react'
import { type Product, productIds } from '../../../../data/products/product'
import { updateLocalProducts } from '../../../../data/products/productWrites'
import { keyOf } from '../../../../data/records/links'
import { FormDialog } from '../../../../ui/form/FormDialog'
import { TextField } from '../../../../ui/form/TextField'
import { useForm } from '../../../../ui/form/useForm'
import { useCatalogue } from '../../catalogueState'

interface RenameGroupDialogProps {
  name: string
  products: readonly Product[]
  onClose: () => void
}

/** One new name for every record of a name group. */
export function RenameGroupDialog({ name, products: ofGroup, onClose }: RenameGroupDialogProps) {
  const listed = useCatalogue(state => state.products)
  // Another device may delete one of them meanwhile, and the others could not be renamed.
  const products = useMemo(() => {
    // Until the catalogue is loaded there is nothing to compare with, so the whole group is kept.
    // The catalogue supplies only keys; the records themselves still come from `ofGroup`.
    const keys = listed && new Set(listed.map(keyOf))
    return keys ? ofGroup.filter(product => keys.has(keyOf(product))) : ofGroup
  }, [listed, ofGroup])
  const form = useForm({
    initial: { name },
    check: ({ name }) => ({ name: !name.trim() && 'Product name cannot be empty.' }),
    async save({ name }) {
      const product_name = name.trim()
      // Products that already bear the exact name are not written again. With 'Tea' and 'tea' in
      // the group, renaming to 'Tea' touches only the second.
      const others = products.filter(product => product.product_name !== product_name)
      await updateLocalProducts(
        others.map(product => productIds(product)[0]),
        { product_name },
      )
    },
    failure: 'Failed to rename products',
  })
  const count = `${products.length.toLocaleString()} ${products.length === 1 ? 'product' : 'products'}`

  return (
    <FormDialog
      size="sm"
      title="Rename product group"
      about={`Updates the item name on all ${count} in this group.`}
      saveLabel="Save name"
      {...{ form, onClose }}
    >
      <TextField label="Product name" autoComplete="off" {...form.field('name')} />
    </FormDialog>
  )
}
