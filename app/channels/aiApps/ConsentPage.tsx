/*
 * Asks a signed-in person whether an AI application may connect, and sends the browser back to
 * that application with the answer. The request id becomes a path, `useVisit` reads the request
 * behind it, and `VisitPage` shows a sign-in, an error or the decision form accordingly. The form
 * keeps the ticked permissions, posts them through the same visit, and leaves only after the
 * returned address has been compared with the request.
 */
import { useState } from 'react'
import {
  APPROVAL_PATH,
  everyPermission,
  INVALID_REQUEST,
  type McpApprovalRequest,
  type Permissions,
  permitted,
} from '../../../common/aiApps/consent'
import { Refusal } from '../../../common/refusal'
import { Button } from '../../ui/controls/Button'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { Facts } from '../../ui/lists/Facts'
import { isWellFormed, useVisit, type Visit } from './mcpRequest'
import { APP_TITLE, type Look, VisitPage } from './VisitPage'

/**
 * Shown in full for each request, whatever is ticked below; the toggles further down are about
 * access beyond this list.
 */
const ABILITIES = [
  'Search products and review supplier bills',
  'Add products in this branch',
  'Change names, prices, barcodes, and units',
  'Receive stock, remove stock, or save a counted quantity',
  'Add a supplier bill and receive its confirmed lines',
  'Replace a product photo from its saved image, an upload, or a web picture',
]

/** Who asks for what, to allow or to refuse. Either way the browser returns to the AI application. */
export function ConsentPage({ requestId, Look }: { requestId: string; Look: Look }) {
  // The application's own address leads here too, and that one may be framed.
  const mayAsk = isWellFormed(requestId) && window.top === window
  // A null path makes `useVisit` report `INVALID_REQUEST` without calling the server. The id can
  // stand in the query unescaped because `isWellFormed` lets through just 43 letters, digits,
  // underscores or hyphens.
  const path = mayAsk ? `${APPROVAL_PATH}?request_id=${requestId}` : null
  const visit = useVisit<McpApprovalRequest>(path, INVALID_REQUEST)
  return (
    <VisitPage
      title={`Connect to ${APP_TITLE}`}
      checking="Checking the connection request…"
      {...{ Look, visit }}
    >
      {request => <Decision {...{ requestId, request }} post={visit.post} />}
    </VisitPage>
  )
}

interface DecisionProps {
  requestId: string
  request: McpApprovalRequest
  /**
   * Must come from the visit that gave `request`: when the session has ended, it also switches
   * that visit to the sign-in.
   */
  post: Visit<unknown>['post']
}

function Decision({ requestId, request, post }: DecisionProps) {
  const { user_id, business_id, branch_id, callback_host, is_super_admin } = request
  // Read once, when the form appears. If the session ends while answering, the sign-in takes the
  // form's place, and the form that follows starts from the newly read request, not from the
  // earlier ticks.
  const [ticks, setTicks] = useState<Permissions>(permitted(everyPermission(is_super_admin), request))
  // Keeps the form disabled after the task is over, while the browser is still loading the next
  // page; otherwise a second answer could be pressed in between.
  const [isLeaving, setLeaving] = useState(false)
  const { isBusy, fault, run } = useTask()
  // Gives a toggle the props that tie it to one permission, so that all three go through the same
  // rule on change.
  const tick = (name: keyof Permissions) => ({
    as: 'check' as const,
    checked: ticks[name],
    // The whole set goes through `permitted` again, not just the changed name, because one
    // permission can bear on another: the toggle for all businesses, for one, is offered only
    // while `allow_analysis` is ticked.
    onChange: (isSet: boolean) => setTicks(permitted({ ...ticks, [name]: isSet }, request)),
  })

  // Serves both buttons. Cancel is an answer too: it is posted like an approval, and the browser
  // then follows the address that comes back.
  const decide = (allow: boolean) =>
    run(async () => {
      // The ids are those of the request on screen, so the answer names the person, business and
      // branch that were shown when the button was pressed.
      const decision = { request_id: requestId, allow, user_id, business_id, branch_id }
      // A refusal sends `everyPermission(false)` in place of the ticks, so what was ticked before
      // Cancel does not travel with it.
      const answer = await post<{ redirect_to: string }>(APPROVAL_PATH, {
        ...decision,
        ...(allow ? ticks : everyPermission(false)),
      })
      // Null means the session has ended. `post` has by then set the record to null, so the
      // sign-in is coming up and there is no address to follow.
      if (!answer) return
      // `new URL` throws on an address that is not absolute, which ends the task before anything
      // is opened. `host` includes a port other than the default, so `localhost:3000` does not
      // match `localhost`. The protocol is compared as well, since a matching host alone would let
      // another scheme through.
      const back = new URL(answer.redirect_to)
      if (back.host !== callback_host || !['https:', 'http:'].includes(back.protocol))
        throw new Refusal('The AI app callback did not match this request.')
      setLeaving(true)
      // `replace` rather than `assign`: the answered request leaves the history, and Back does not
      // lead to it again.
      location.replace(back)
    }, 'Could not complete the connection.')

  return (
    <fieldset disabled={isBusy || isLeaving} className="grid min-w-0 grid-cols-1 gap-4">
      <p>
        <strong className="font-semibold">{request.client_name}</strong> is requesting{' '}
        {is_super_admin
          ? 'platform super-admin access. Review the permissions below for analytics and changes across businesses. The branch shown is the default when an action has no explicit target.'
          : 'access to the catalog for this branch.'}
      </p>
      <Facts
        facts={[
          ['Business', request.business_name],
          ['Branch', request.branch_name],
          ['Returns to', callback_host],
        ]}
      />
      <ul className="grid list-disc gap-1 border-y border-line py-3 pl-5 text-sm">
        {ABILITIES.map(ability => (
          <li key={ability}>{ability}</li>
        ))}
      </ul>
      {request.can_allow_analysis && (
        <ToggleRow
          label="Allow data analysis"
          help="Share sales, stock, purchases, customer and payment records, expenses, and account records for this branch with this AI app. Analysis access is read-only."
          {...tick('allow_analysis')}
        />
      )}
      {request.can_allow_multi_analysis && ticks.allow_analysis && (
        <ToggleRow
          label="Allow all authorized businesses and branches"
          help="Share read-only reports across businesses and branches you can manage, including staff, payroll, online orders, and vouchers where your permissions allow."
          {...tick('allow_multi_analysis')}
        />
      )}
      {request.can_allow_multi_manage && (
        <ToggleRow
          label="Allow changes across all businesses and branches"
          help="Let this AI app use product, stock, supplier bill, customer balance, and payment actions in any active business and branch you explicitly select for an operation."
          {...tick('allow_multi_manage')}
        />
      )}
      <p className="text-sm text-muted">Allow does not delete products or change past sales.</p>
      <Message isFault>{fault}</Message>
      <div className="flex flex-wrap justify-end gap-2">
        <Button variant="ghost" size="lg" onClick={() => decide(false)}>
          Cancel
        </Button>
        <Button size="lg" onClick={() => decide(true)}>
          {ticks.allow_analysis ? 'Allow and connect' : 'Allow catalog changes'}
        </Button>
      </div>
    </fieldset>
  )
}
