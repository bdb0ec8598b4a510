/*
 * Leads the shop through the Meta setup in numbered steps: sign in, choose accounts when a sign-in
 * has just come back with a choice, then add and send products. The signIn object drives the
 * middle step: its choice opens it, and its end is called once the accounts are saved. The product
 * step needs a connected status and shows a hint until then.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { MetaStatus } from '../../../../common/social/answers'
import { showToast } from '../../../foundation/events'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { Facts } from '../../../ui/lists/Facts'
import { type AssetIds, disconnectMeta, selectMetaAssets } from '../metaService'
import { Buttons, Hint, Section } from '../parts'
import { AssetSelect, offeredId } from './AssetSelect'
import { CatalogProducts } from './CatalogProducts'
import { SignInButton } from './SignInButton'
import type { AssetChoice, useSignInReturn } from './useSignInReturn'

interface SetupProps {
  businessId: number
  status: MetaStatus | undefined
  /**
   * The type follows the hook's own return value. This component reads its choice and fault and
   * passes on its end.
   */
  signIn: ReturnType<typeof useSignInReturn>
}

export function MetaShopSetup({ businessId, status, signIn }: SetupProps) {
  const leaving = useTask()
  const panel = useRef<HTMLDivElement>(null)
  // The panel may be out of view when the user returns from the sign-in, so a choice or a fault
  // scrolls it to the middle. It runs again only when one of the two changes.
  useEffect(() => {
    if (signIn.choice || signIn.fault) panel.current?.scrollIntoView({ block: 'center' })
  }, [signIn.choice, signIn.fault])

  async function disconnect() {
    // Disconnecting touches the whole business, so nothing is sent unless the question is
    // confirmed.
    if (!(await confirmDialog({ title: 'Disconnect Meta for this business?', danger: true }))) return
    // The toast hangs on the result of run. A failure is told by leaving.fault, which is shown at
    // the top of the panel ahead of a sign-in fault.
    if (await leaving.run(() => disconnectMeta(businessId), 'Disconnect failed'))
      showToast('Meta disconnected', { type: 'success' })
  }

  return (
    <>
      <Hint>
        Sign in once, then send this shop’s products to the WhatsApp catalog. Facebook and Instagram posts are
        on their own tabs.
      </Hint>
      <div ref={panel} className="grid grid-cols-1 gap-3">
        <Message isFault>{leaving.fault || signIn.fault}</Message>
        <Step number={1} title="Sign in with Facebook" isDone={status?.connected}>
          {status?.connected ? (
            <Facts
              facts={[
                ['Facebook Page', status.page_name || 'Not chosen yet'],
                ['Instagram', status.instagram_business_account_id ? 'Linked to this Page' : 'Not linked'],
                ['WhatsApp', status.waba_id ? 'Linked' : 'Not chosen yet'],
                ['Shop catalog', status.catalog_id ? 'Linked' : 'Not chosen yet'],
              ]}
            />
          ) : (
            <Hint>Use the Facebook account that manages this shop’s Page and WhatsApp.</Hint>
          )}
          <Buttons>
            <SignInButton {...{ businessId, status }} isQuiet={!!signIn.choice} />
            {status?.connected && (
              <Button variant="danger" busy={leaving.isBusy} onClick={disconnect}>
                Disconnect
              </Button>
            )}
          </Buttons>
        </Step>
        {signIn.choice && <AssetStep choice={signIn.choice} onSaved={signIn.end} />}
      </div>
      <Step number={signIn.choice ? 3 : 2} title="Add products, then send them" isDone={!!status?.catalog_id}>
        {status?.connected ? (
          <CatalogProducts {...{ businessId, status }} />
        ) : (
          <Hint>Sign in with Facebook first. Then you can choose which products appear in the shops.</Hint>
        )}
      </Step>
    </>
  )
}

/**
 * A section whose icon is the step number, or a tick once isDone is true. The number comes from
 * the caller because the product step is 2 without the account step and 3 with it.
 */
function Step(props: { number: number; title: string; isDone?: boolean; children: ReactNode }) {
  const look = props.isDone ? 'bg-good-soft text-good' : 'bg-raised text-ink'
  const mark = (
    <span className={classes('grid size-6 place-items-center rounded-full text-xs', look)}>
      {props.isDone ? '✓' : props.number}
    </span>
  )
  return (
    <Section title={props.title} icon={mark}>
      {props.children}
    </Section>
  )
}

/**
 * Mounted only while there is a choice, so its picks start empty each time the step opens.
 */
function AssetStep({ choice, onSaved }: { choice: AssetChoice; onSaved: () => void }) {
  const [picked, setPicked] = useState<Partial<AssetIds>>({})
  const saving = useTask()
  const pages = choice.accounts.map(one => ({ value: one.page_id, label: one.page_name || one.page_id }))
  const catalogs = choice.catalogs.map(({ id, name }) => ({ value: id, label: name || `Catalog ${id}` }))
  const wabas = choice.wabas.map(one => ({ value: one.waba_id, label: one.waba_name || one.waba_id }))
  // There is no saved id to start from here, unlike in the accounts card, so the first option
  // stands until the user picks. With Pages A and B and no pick this is A, and saving at once
  // sends A.
  const page_id = offeredId(pages, picked.page_id)
  const catalog_id = offeredId(catalogs, picked.catalog_id)
  const waba_id = offeredId(wabas, picked.waba_id)
  // Looked up by the Page in effect, not by the pick, so the help text also fits the preselected
  // Page and changes with the select. No Page found counts as no Instagram.
  const hasInstagram = choice.accounts.find(one => one.page_id === page_id)?.instagram_business_account_id
  // Builds on the earlier picks, so changing the catalog does not reset the Page.
  const pick = (name: keyof AssetIds) => (id: string) => setPicked({ ...picked, [name]: id })

  function save() {
    // page_id is null when the sign-in offered no Page. Returning here keeps the request from
    // being sent without one.
    if (!page_id) return saving.setFault('Choose a Facebook Page before saving.')
    void saving.run(async () => {
      // The token and the business id both come from the choice, so the accounts are saved for the
      // business that the choice names.
      await selectMetaAssets(choice.token, choice.businessId, { page_id, catalog_id, waba_id })
      showToast('Meta assets saved', { type: 'success' })
      // Comes last, so a failed save leaves the step open with its fault and the picks intact.
      onSaved()
    }, 'Could not save assets')
  }
  return (
    <Step number={2} title="Choose this shop’s accounts">
      <Message>
        Facebook sign-in worked. Choose this shop’s Page, catalog, and WhatsApp below, then save.
      </Message>
      <Hint>Pick only the Page, catalog, and WhatsApp that belong to this shop.</Hint>
      <AssetSelect
        label="Facebook Page"
        none="No Facebook Page found"
        help={
          hasInstagram
            ? 'Instagram is already connected to this Page. Photo posts can use it.'
            : 'A professional Instagram account on this Page is needed before Instagram posts work.'
        }
        options={pages}
        value={page_id}
        onChange={pick('page_id')}
      />
      <AssetSelect
        label="Product catalog"
        none="No catalog found"
        help="This catalog is what customers see in WhatsApp. In Sri Lanka it is not a Facebook or Instagram checkout shop."
        options={catalogs}
        value={catalog_id}
        onChange={pick('catalog_id')}
      />
      <AssetSelect
        label="WhatsApp Business"
        none="No WhatsApp Business account found"
        help="Orders from the WhatsApp catalog come to this account."
        options={wabas}
        value={waba_id}
        onChange={pick('waba_id')}
      />
      <Message isFault>{saving.fault}</Message>
      <Buttons>
        <Button busy={saving.isBusy} onClick={save}>
          {saving.isBusy ? 'Saving…' : 'Save this shop’s accounts'}
        </Button>
      </Buttons>
    </Step>
  )
}
