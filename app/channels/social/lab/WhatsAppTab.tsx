/*
 * Offers two WhatsApp tools behind a chip switch: a form that adds a product to the Meta catalog,
 * and a list of the account's message templates. Each tool has its own useLabCall, so their
 * answers do not overwrite each other. The template list needs waba_id, the product form needs
 * catalog_id as well. After a product is accepted, the handle in the answer opens a further check
 * that asks how far Meta has processed it.
 */
import { useState } from 'react'
import { META_PATH, type MessageTemplate } from '../../../../common/social/answers'
import { Button } from '../../../ui/controls/Button'
import { ChipGroup } from '../../../ui/controls/Chip'
import { Icon } from '../../../ui/controls/Icon'
import { refresh } from '../../../ui/controls/icons'
import { Select } from '../../../ui/controls/Select'
import { Spinner } from '../../../ui/controls/Spinner'
import { Dot, State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { NumberField } from '../../../ui/form/NumberField'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { useForm } from '../../../ui/form/useForm'
import { metaPath } from '../metaService'
import { Buttons, dotted, Hint, Section, TemplateRows, Warning } from '../parts'
import { ImageField, type Lab, RawJsonViewer, tell, useLabCall } from './labParts'

const CURRENCIES = ['LKR', 'USD', 'EUR', 'GBP', 'INR'].map(value => ({ value, label: value }))
/**
 * These labels are also the state values that show and the markup compare against, so a renamed
 * one must change there too.
 */
const VIEWS = ['Add to Catalog', 'Templates'].map(value => ({ value, label: value }))

/**
 * The product form is merely hidden while templates are shown, so it stays mounted and keeps what
 * was typed. The template view is removed, but its answer lives up here and survives the switch.
 */
export function WhatsAppTab({ businessId, status }: Lab) {
  const { waba_id } = status
  const [view, setView] = useState('Add to Catalog')
  const { result, isBusy, call } = useLabCall<{ data: MessageTemplate[] }>()
  // Without waba_id the path would begin with "undefined". Both ways to load prevent that: show
  // tests the id, and the button is disabled.
  const query = {
    business_id: businessId,
    path: `${waba_id}/message_templates`,
    fields: 'name,status,language,category',
    limit: 20,
  }
  const loadTemplates = () => call(metaPath('test/graph', query))
  function show(next: string) {
    setView(next)
    // Loads by itself only while there is no answer yet. A failure counts as an answer, so coming
    // back to the view does not repeat it; the button does.
    if (next === 'Templates' && waba_id && !result) void loadTemplates()
  }
  return (
    <Section title="WhatsApp Business" headerExtra={<Dot tone={waba_id ? 'good' : undefined} />}>
      <Hint>{waba_id ? `WABA ID: ${waba_id}` : 'No WhatsApp Business connected'}</Hint>
      <Warning>{!waba_id && 'WhatsApp Business not connected — go to Status tab and reconnect.'}</Warning>
      <ChipGroup label="WhatsApp tools" options={VIEWS} value={view} onChange={show} />
      <div hidden={view === 'Templates'} className="grid grid-cols-1 gap-3">
        <AddProduct {...{ businessId, status }} />
      </div>
      {view === 'Templates' && (
        <>
          <Hint>WhatsApp message templates registered under your WABA.</Hint>
          <Buttons>
            <Button variant="quiet" disabled={isBusy || !waba_id} onClick={loadTemplates}>
              <Icon of={refresh} /> Load Templates
            </Button>
          </Buttons>
          {isBusy && (
            <p className="flex items-center gap-2 text-muted">
              <Spinner /> Loading templates…
            </p>
          )}
          <Message isFault>{result?.detail}</Message>
          {result?.data?.length === 0 && <p>No templates found. Create them in Meta Business Manager.</p>}
          <TemplateRows templates={result?.data ?? []} />
          <RawJsonViewer result={result} />
        </>
      )}
    </Section>
  )
}

interface Added {
  ok: boolean
  retailer_id: string
  meta_response: { handles?: string[] }
  meta_errors: string[]
}

/**
 * Text fields start as strings, while price is null until a number is entered, which keeps
 * "nothing typed" apart from a number.
 */
type NewItem = Record<
  'name' | 'currency' | 'description' | 'image_url' | 'retailer_id' | 'brand' | 'link',
  string
> & { price: number | null }

function AddProduct({ businessId, status }: Lab) {
  // An absent origin becomes an empty string, so the link field and its placeholder have text to
  // work with.
  const { waba_id, catalog_id, public_origin: site = '' } = status
  const { result, call } = useLabCall<Added>()
  const form = useForm<NewItem>({
    initial: {
      name: '',
      price: null,
      currency: 'LKR',
      description: '',
      image_url: '',
      retailer_id: '',
      brand: '',
      link: site,
    },
    // Null and 0 are both falsy, so either yields the message; a price of 1500 yields false,
    // meaning no fault.
    check: ({ price }) => ({ price: !price && 'Enter a valid price' }),
    save(item) {
      // The order matters: link stands after the spread so that it replaces the form's value. A
      // cleared link field therefore falls back to the shop's origin.
      const body = { business_id: businessId, ...item, link: item.link || site, availability: 'in stock' }
      return call(`${META_PATH}/catalog/add-product`, { body }, ({ ok, detail }) =>
        ok ? tell(`✓ Product "${item.name}" added to catalog!`, 'success') : tell(detail || 'Failed'),
      )
    },
  })
  // Only the first handle is followed. A failed answer, or one without handles, leaves this falsy
  // and the status check is not drawn.
  const handle = result?.ok && result.meta_response?.handles?.[0]
  // Name and image must hold more than blanks before the button is enabled. The price is left to
  // the form's check, which can say what is wrong.
  const isFilled = form.values.name.trim() && form.values.image_url.trim()
  return (
    <>
      <Warning>
        {waba_id &&
          !catalog_id &&
          'No Meta Product Catalog linked. Add catalog_management permission and reconnect.'}
      </Warning>
      {catalog_id && (
        <div>
          <State>Catalog ID: {catalog_id}</State>
        </div>
      )}
      <fieldset disabled={!waba_id || !catalog_id} className="grid min-w-0 gap-3">
        <TextField label="Product Name *" placeholder="e.g. Samsung A55 Phone Case" {...form.field('name')} />
        <div className="grid grid-cols-2 items-start gap-3">
          <NumberField
            label="Price *"
            placeholder="1500.00"
            help="Enter full price (e.g. 1500 = LKR 1500.00)"
            {...form.field('price')}
          />
          <Select label="Currency" options={CURRENCIES} {...form.field('currency')} />
        </div>
        <TextArea label="Description" placeholder="Describe your product…" {...form.field('description')} />
        <ImageField {...form.field('image_url')} />
        <TextField
          label="Retailer ID (auto if empty)"
          placeholder="samsung-a55-case-001"
          {...form.field('retailer_id')}
        />
        <TextField label="Brand" placeholder="Samsung" {...form.field('brand')} />
        <TextField label="Product Link URL" placeholder={`${site}/...`} {...form.field('link')} />
        <Buttons>
          <Button busy={form.isBusy} disabled={!isFilled} onClick={form.submit}>
            {form.isBusy ? 'Adding…' : 'Add Product to WhatsApp Catalog'}
          </Button>
        </Buttons>
      </fieldset>
      <Message isFault={!result?.ok}>
        {result &&
          (result.ok
            ? `✓ Product submitted! Retailer ID: ${result.retailer_id}`
            : `✗ ${dotted(...(result.meta_errors ?? [])) || result.detail}`)}
      </Message>
      {handle && <CatalogHandleStatus {...{ businessId, handle }} />}
      <RawJsonViewer result={result} />
    </>
  )
}

/**
 * Asks for the state of one submitted batch, using its handle as the Graph path. Starting another
 * submission clears the parent's answer, which unmounts this component, so an old state does not
 * linger beside a new product.
 */
function CatalogHandleStatus({ businessId, handle }: { businessId: number; handle: string }) {
  const { result, isBusy, call } = useLabCall<{ status: string }>()
  // The toast takes the first text there is: the status, else the failure's detail, else
  // "unknown". Only "finished" counts as success; other states are shown as information.
  const check = () =>
    call(
      metaPath('test/graph', { business_id: businessId, path: handle, fields: 'status' }),
      {},
      ({ status, detail }) =>
        tell(`Batch status: ${status || detail || 'unknown'}`, status === 'finished' ? 'success' : 'info'),
    )
  return (
    <Buttons>
      <Button variant="quiet" busy={isBusy} onClick={check}>
        Check processing status
      </Button>
      {result && (
        <State tone={result.status === 'finished' ? 'good' : 'warn'}>
          {result.status || result.detail || JSON.stringify(result)}
        </State>
      )}
    </Buttons>
  )
}
