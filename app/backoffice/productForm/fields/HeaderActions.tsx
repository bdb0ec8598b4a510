/*
 * Puts the product form's actions into the page header. Reset is offered only while a product is
 * being added and is disabled during a save. It changes the shared form store, so the fields
 * elsewhere on the page empty with it.
 */
import { clearProductAddFormDraft } from '../../../data/products/form/formMemory'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { undo } from '../../../ui/controls/icons'
import { PageHeaderActions } from '../../../ui/page/PageHeaderActions'
import { AiPhotoAction } from '../ai/AiPhotoAction'
import { FieldSettingsButton } from '../fieldSettings/FieldSettingsButton'
import { returnToTop } from '../state/enterOrder'
import { beginNextEntry, useProductForm, useProductFormStore } from '../state/store'

export function HeaderActions() {
  const form = useProductFormStore()
  const { isEdit, saving } = useProductForm('isEdit', 'saving')
  function reset() {
    // The texts are given as empty on purpose: without them beginNextEntry can leave texts such as
    // the brand in the form, to be typed over for the next product.
    beginNextEntry(form, {
      productName: '',
      brand: '',
      allowSaleOutOfStock: false,
      warrantyEnabled: false,
      warranty: '',
    })
    clearProductAddFormDraft()
    showToast('Form reset', { type: 'success', duration: 1500 })
    returnToTop(form)
  }
  return (
    <PageHeaderActions>
      <div className="flex justify-end gap-2">
        {!isEdit && (
          <Button
            variant="quiet"
            aria-label="Reset product form"
            title="Reset product form"
            disabled={saving}
            onClick={reset}
          >
            <Icon of={undo} />
            <span className="max-sm:hidden">Reset</span>
          </Button>
        )}
        <AiPhotoAction />
        <FieldSettingsButton />
      </div>
    </PageHeaderActions>
  )
}
