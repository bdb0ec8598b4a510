/*
 * Loads the receipt template, lets an owner or admin change it, and saves it for the business. The
 * form works on the template as it was opened, while saving fetches the latest one and lays only
 * the changed fields over it. The logo is then brought to the chosen width, and the branch is
 * compared before anything is written. After a successful save the app is loaded anew. A template
 * that isn't current is shown but can't be edited.
 */
import { defaultReceiptFooter } from '../../../common/receipt/receiptSettings'
import { Refusal } from '../../../common/refusal'
import { authService } from '../../auth/authService'
import { usePermissions } from '../../auth/permissions'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { useReading } from '../../foundation/reading/useReading'
import {
  fetchBusinessReceiptSettings,
  setBusinessReceiptSettings,
} from '../../printing/receipts/template/businessReceiptSettings'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { undo } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { useForm } from '../../ui/form/useForm'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { layersSettled } from '../../ui/layers/layers'
import { type LoadedTemplate, loadReceiptSettings } from './loadTemplate'
import { resizeLogo } from './logo'
import { TemplateFields } from './TemplateFields'
import { type Template, toTemplate } from './template'

const NOT_READ = 'The receipt template could not be read from the server, so it cannot be changed now.'

/**
 * Returns the failure as a value, with a sentence for the user; the actual error goes only to the
 * console.
 */
async function read() {
  try {
    return { data: await loadReceiptSettings() }
  } catch (error) {
    console.error('Error loading receipt settings:', error)
    return { error: NOT_READ }
  }
}

/** The one receipt template of the business. It is read once, and anew for another branch. */
export function ReceiptSettingsPanel() {
  // The follow function subscribes to nothing and returns an empty unsubscribe, so a change made
  // elsewhere does not replace the template while somebody is editing it.
  const { data, forms } = useReading<LoadedTemplate>('receipt template', { read, follow: () => () => {} })
  const isLoading = forms.status === 'loading'
  // The message appears both when nothing could be read and when what was read isn't current; in
  // the second case the locked form stands below it. The key changes when a retry brings the
  // current template, so the form is mounted again and starts from that one instead of keeping its
  // old values.
  return (
    <section className="mx-auto grid max-w-180 grid-cols-1 gap-3.5">
      <h3 className="font-semibold">Receipt Customization</h3>
      {isLoading && <p className="text-muted">Loading…</p>}
      {!isLoading && !data?.isCurrent && (
        <div className="grid items-center gap-2 sm:grid-cols-[minmax(0,1fr)_auto]">
          <Message isFault>{NOT_READ}</Message>
          <Button variant="quiet" onClick={forms.onRetry}>
            Try again
          </Button>
        </div>
      )}
      {data && <TemplateForm key={String(data.isCurrent)} {...data} />}
    </section>
  )
}

/** The template is stored whole, so what was changed here is laid over what other devices have saved meanwhile. */
async function saveReceiptSettings(
  opened: Template,
  changes: Partial<Template>,
  businessId: number | null,
): Promise<void> {
  try {
    const latest = await fetchBusinessReceiptSettings()
    // Offline, the save itself says what to do.
    if (!latest && navigator.onLine) throw new Refusal('The server did not answer. Please try again.')
    // Falls back to the opened template when there is no latest one to build on. Otherwise, if
    // another device has changed the footer and this one the paper width, both changes survive.
    const current = latest?.template ? toTemplate(latest.template) : opened
    const template = { ...current, ...changes }
    // Only drawn at another width: it may have been the logo before.
    if (changes.logo_data && !changes.logo_original_dataurl) {
      // Say logo A was open and its width was changed, while another device saved logo B. The
      // changes then hold A redrawn, which would end up beside the original of B. Taking the print
      // data and preview of B back leaves the resize below to draw B at the new width. A fresh
      // upload brings its own original and skips this.
      template.logo_data = current.logo_data
      template.logo_preview = current.logo_preview
    }
    // The slider may have moved a moment ago.
    const logo = await resizeLogo(template, template.logo_print_width)
    // Asked after the other waits, directly before writing, because the branch may have been
    // switched in the meantime. Without it, the template of one business could be saved into
    // another.
    if ((await authService.getUser())?.business_id !== businessId)
      throw new Refusal('The selected branch changed. Open its settings again.')
    await setBusinessReceiptSettings({ ...template, ...logo })
  } catch (error) {
    // The refusals thrown above pass through here as well, so they too are told with this
    // beginning.
    throw new Refusal(`Failed to save receipt settings: ${errorMessage(error)}`)
  }
}

/**
 * Waits for the dialog to be answered and the layers to settle before leaving the page. The time
 * in the query makes the address a new one, so the browser loads the page again; any earlier query
 * or hash is dropped.
 */
async function startAnew(): Promise<void> {
  const text = 'Receipt template saved. App will refresh to apply changes.'
  await confirmDialog({ title: 'Receipt Settings', text, cancel: null })
  await layersSettled()
  location.assign(`${location.pathname}?update=${Date.now()}`)
}

function TemplateForm({ template, usual, businessId, isCurrent }: LoadedTemplate) {
  const { isOwnerOrAdmin, loading } = usePermissions()
  // Passes on only the changes, together with the template and the business as they were when
  // opened.
  const form = useForm({
    initial: template,
    save: (_, changes) => saveReceiptSettings(template, changes, businessId),
  })
  // A disabled fieldset locks all the controls inside it, so no field has to check this itself.
  // Applying the branch defaults only fills the form, with the footer laid over the blank
  // template; it is stored by the save button like any other change. The reload follows only if
  // submit succeeded, so after a failure the message and the typed values remain.
  return (
    <fieldset
      disabled={!isCurrent || !isOwnerOrAdmin || form.isBusy}
      className="grid min-w-0 grid-cols-1 gap-3.5"
    >
      {!loading && !isOwnerOrAdmin && (
        <p className="text-muted text-sm">Only the owner or an admin can change the receipt.</p>
      )}
      <TemplateFields form={form} usual={usual} />
      <div className="grid justify-items-start gap-1.5 border-t border-line pt-3.5">
        <Button
          variant="quiet"
          onClick={() =>
            form.set({
              ...toTemplate(null),
              footer_message: defaultReceiptFooter(usual.business_name),
            })
          }
        >
          <Icon of={undo} size={16} />
          Apply branch defaults
        </Button>
        <p className="text-muted text-sm">
          Resets receipt fields from branch data and sets thermal paper to 80mm. Logo and other customizations
          are cleared.
        </p>
      </div>
      <Message isFault>{form.fault}</Message>
      <Button block size="lg" busy={form.isBusy} onClick={async () => (await form.submit()) && startAnew()}>
        Save Receipt Settings
      </Button>
    </fieldset>
  )
}
