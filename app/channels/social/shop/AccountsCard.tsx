/*
 * Shows which Facebook Page, Instagram, WhatsApp and catalog a shop uses, and lets the user change
 * them once the sign-in is connected. The outer card loads the accounts on offer and mounts the
 * form only when they have arrived, so the form can take them as given. The form stores just what
 * the user changed, works out the shown ids on each render, and saves those shown ids.
 */
import { useState } from 'react'
import type { MetaChoices } from '../../../../common/social/answers'
import { Button } from '../../../ui/controls/Button'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { type AssetIds, metaPath, saveMetaPage, useMeta } from '../metaService'
import { Buttons, dotted, Hint, KnownFacts, Section, Warning } from '../parts'
import { AssetSelect, offeredId } from './AssetSelect'
import type { Shown } from './overviews'
import { SignInButton } from './SignInButton'

export function AccountsCard({
  businessId,
  status,
  info,
  fault,
}: Shown & { businessId: number; fault?: string }) {
  // React needs the same hooks on each render, so this call stands above the early return and the
  // connection test goes into the path instead, which is null while there is no connection.
  const choices = useMeta<MetaChoices>(
    status?.connected ? metaPath('choices', { business_id: businessId }) : null,
    'Could not load Facebook Pages',
  )
  if (!status?.connected)
    return (
      <Section title="Sign in first">
        <Hint>
          Sign in with Facebook in the setup below. Then this page shows the Page, Instagram, WhatsApp, and
          catalog that belong to this shop.
        </Hint>
      </Section>
    )
  const username = info?.instagram.username
  return (
    <Section title="Choose this shop’s accounts">
      <KnownFacts
        facts={[
          ['Facebook Page', info?.page.name || status.page_name],
          ['Page category', info?.page.category],
          ['Page link', info?.page.link],
          [
            'Instagram',
            username ? `@${username}` : status.instagram_business_account_id ? 'Linked' : 'Not linked',
          ],
          ['WhatsApp', info?.waba.name || (status.waba_id ? 'Linked' : 'Not linked')],
          ['WhatsApp status', info?.waba.status],
          ['Shop catalog', info?.catalog.name || (status.catalog_id ? 'Linked' : 'Not chosen')],
          ['Products in Meta catalog', info?.catalog.product_count],
        ]}
      />
      <Warning>{choices.error || fault}</Warning>
      {choices.data && <Choices businessId={businessId} choices={choices.data} />}
      <Buttons>
        <SignInButton {...{ businessId, status }} />
      </Buttons>
    </Section>
  )
}

function Choices({ businessId, choices }: { businessId: number; choices: MetaChoices }) {
  const [picked, setPicked] = useState<Partial<AssetIds>>({})
  const [note, setNote] = useState('')
  const saving = useTask()
  const pages = choices.pages.map(({ page_id, page_name, instagram_username: username }) => ({
    value: page_id,
    label: dotted(page_name || page_id, username && `@${username}`),
  }))
  const catalogs = choices.catalogs.map(({ id, name }) => ({ value: id, label: name || id }))
  const wabas = choices.wabas.map(one => ({ value: one.waba_id, label: one.waba_name || one.waba_id }))
  // A pick wins over the saved id, and an id that is not on offer gives way to the first option.
  // With Pages A and B and B saved, B shows until A is picked; were C saved, A would show. An
  // empty list gives null.
  const page_id = offeredId(pages, picked.page_id ?? choices.current_page_id)
  const catalog_id = offeredId(catalogs, picked.catalog_id ?? choices.current_catalog_id)
  const waba_id = offeredId(wabas, picked.waba_id ?? choices.current_waba_id)
  // Makes the handler for one field. The spread keeps what was picked in the other two selects.
  const pick = (name: keyof AssetIds) => (id: string) => setPicked({ ...picked, [name]: id })

  function save() {
    setNote('')
    // Only the Page is required. The catalog and WhatsApp ids may go out as null when none are on
    // offer.
    if (!page_id) return saving.setFault('Choose a Facebook Page first.')
    void saving.run(async () => {
      const { page_name } = await saveMetaPage(businessId, { page_id, catalog_id, waba_id })
      // Reached only after the save has resolved, so a failed one shows its fault and no note.
      setNote(`This shop now uses ${page_name || 'the selected Page'}.`)
    }, 'Could not change the Facebook Page')
  }
  return (
    <>
      <Message>{note}</Message>
      <Message isFault>{saving.fault}</Message>
      <AssetSelect
        label="Facebook Page"
        none="No Pages found"
        help="Posts and Instagram follow the Page you save here."
        options={pages}
        value={page_id}
        onChange={pick('page_id')}
      />
      <AssetSelect
        label="Shop catalog"
        none="No catalog found"
        options={catalogs}
        value={catalog_id}
        onChange={pick('catalog_id')}
      />
      <AssetSelect
        label="WhatsApp Business"
        none="No WhatsApp account found"
        options={wabas}
        value={waba_id}
        onChange={pick('waba_id')}
      />
      <Buttons>
        <Button busy={saving.isBusy} onClick={save}>
          {saving.isBusy ? 'Saving…' : 'Save this Page'}
        </Button>
      </Buttons>
    </>
  )
}
