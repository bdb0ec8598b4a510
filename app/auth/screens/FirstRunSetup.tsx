/*
 * Leads a new owner through two forms and keeps the values of both here, so going back and forth
 * loses nothing. Each submit runs through `useTask` and first asks the server whether the set-up
 * is already finished; only otherwise does it save. Saving the business yields the ids that
 * `saved` holds, and these decide whether a later save creates or updates. The new ids are also
 * written to the stored user, and `onComplete` ends the set-up, whether by the last save, an
 * accepted invitation or a finish found elsewhere.
 */
import { useState } from 'react'
import { detectLocaleDefaults } from '../../../common/time/countries'
import { setCachedBusinessTimeZone } from '../../../common/time/time'
import { classes } from '../../ui/classes'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { reloadUnasked, useUnsavedWork } from '../../ui/layers/unsavedWork'
import { authService } from '../authService'
import { type BranchFields, BranchInputs } from '../business/BranchInputs'
import { type BusinessFields, BusinessInputs } from '../business/BusinessInputs'
import { contactOf } from '../business/ContactInputs'
import { businessBranchService } from '../businesses'
import type { SessionUser } from '../types'
import { Frame } from './Frame'
import { Invitations } from './Invitations'
import { SetupStep } from './SetupStep'

const FIRST_BRANCH = 'Main Branch'

interface FirstRunSetupProps {
  user: Pick<SessionUser, 'email' | 'phone'>
  onComplete?: () => void
}

/** A new owner's first two steps: the business, then its first branch. */
export function FirstRunSetup({ user, onComplete: complete = reloadUnasked }: FirstRunSetupProps) {
  const [step, setStep] = useState<1 | 2>(1)
  // A null id means that the next save creates the record; a filled one means that it updates.
  const [saved, setSaved] = useState<{ businessId: number | null; branchId: number | null }>({
    businessId: null,
    branchId: null,
  })
  // The function form runs the locale detection on the first render only. The detected defaults
  // are spread last, so they win over earlier keys of the same name.
  const [business, setBusiness] = useState<BusinessFields>(() => ({
    business_name: '',
    ...contactOf({ email: user.email, phone: user.phone }),
    ...detectLocaleDefaults(),
  }))
  // Only the email is filled in here; the phone follows from the saved business in `saveBusiness`.
  const [branch, setBranch] = useState<BranchFields>({
    branch_name: FIRST_BRANCH,
    ...contactOf({ email: user.email }),
  })
  const task = useTask()
  const values = JSON.stringify(step === 1 ? business : branch)
  /** With which this step began. */
  const [begun, setBegun] = useState(values)
  // Gets the current values as text once they differ from those the step began with, and false
  // while they are the same.
  const letGo = useUnsavedWork(values !== begun && values)
  function onComplete() {
    letGo()
    complete()
  }

  /** Another window may have finished the set-up, or a try whose answer was lost: nothing is made twice. */
  async function unlessFinished(save: () => Promise<void>) {
    const known = await authService.getCurrentUser().catch(() => null)
    // With `saved.branchId` set, a finished set-up is expected and the person may be changing that
    // very branch, so the save still runs. A failed lookup gives null and also goes on to the
    // save.
    if (known?.business_id && known.branch_id && !saved.branchId) return onComplete()
    await save()
  }

  /** Coming back with "Back" changes the saved business instead of creating a second one. */
  async function saveBusiness() {
    // An update is given the two fields that only the creating call answers with, so the code
    // below can treat both replies alike.
    const reply = saved.businessId
      ? {
          ...(await businessBranchService.updateBusiness(saved.businessId, business)),
          branch_id: null,
          resumed: false,
        }
      : await businessBranchService.createBusiness({ ...business, onboarding: true })
    if (!reply.success) throw new Error(reply.message)
    const { data } = reply
    const businessId = data?.id ?? saved.businessId
    if (!businessId) throw new Error('Could not confirm your saved business. Please try again.')
    // After an update `branch_id` is null, so a branch id learned earlier is kept, and
    // `saveBranch` then updates that branch.
    const branchId = reply.branch_id ?? saved.branchId
    // Kept before the steps that can still fail: if `noteOnUser` throws, the next try finds the id
    // and updates instead of creating again.
    setSaved({ businessId, branchId })
    if (data) setCachedBusinessTimeZone(data)

    // The server goes on with the business of an earlier, unfinished set-up: show what it holds.
    const current = reply.resumed && data ? overlay(business, data) : business
    setBusiness(current)
    await noteOnUser(businessId, branchId)
    const { phone, address, city, state } = current
    // A phone already typed for the branch stays. Address, city and state move together and only
    // when the business has an address, so an empty one leaves the branch's own three untouched.
    const nextBranch = { ...branch, phone: branch.phone || phone, ...(address && { address, city, state }) }
    setBranch(nextBranch)
    // The prefilled branch is the new starting point; measured against the old one, the step would
    // count as changed before anybody typed.
    setBegun(JSON.stringify(nextBranch))
    setStep(2)
  }

  async function saveBranch() {
    const { businessId, branchId } = saved
    if (!businessId) throw new Error('Business ID not found. Please refresh and try again.')
    const reply = branchId
      ? await businessBranchService.updateBranch(branchId, branch)
      : await businessBranchService.createBranch(businessId, branch)
    if (!reply.success) throw new Error(reply.message)
    // If the server can't be asked, the user known on this device is judged instead, since the
    // branch is saved by now.
    const known = await authService.getCurrentUser().catch(() => authService.user)
    // Only a user who lacks one of the two ids needs the note; otherwise the stored ids are left
    // alone.
    if (!known?.business_id || !known.branch_id) await noteOnUser(businessId, reply.data?.id ?? branchId)
    onComplete()
  }

  return (
    <Frame title="Welcome to Tavro" subtitle="Let's set up your business and branch to get started" isWide>
      <div className="grid gap-6">
        {step === 1 && <Invitations onAccepted={onComplete} />}
        <ol className="flex items-center justify-center gap-3 text-sm font-medium">
          <Step number={1} name="Business" isActive />
          <li aria-hidden="true" className="h-px w-10 bg-line" />
          <Step number={2} name="Branch" isActive={step === 2} />
        </ol>
        <Message isFault comesIntoSight onClose={() => task.setFault('')}>
          {task.fault}
        </Message>
        {step === 1 ? (
          <SetupStep
            key="business"
            title="Create Your Business"
            text="Enter your business information. Country and timezone were suggested from your device locale — change them if your shop is elsewhere. Times always follow the business timezone, even when staff travel."
            next="Continue to Branch Setup"
            isBusy={task.isBusy}
            onSubmit={() => task.run(() => unlessFinished(saveBusiness), 'Failed to create business')}
          >
            <BusinessInputs fields={business} onChange={setBusiness} isBusy={task.isBusy} />
          </SetupStep>
        ) : (
          <SetupStep
            key="branch"
            title="Create Your First Branch"
            text="Set up your main branch location"
            next="Finish Setup"
            isBusy={task.isBusy}
            onBack={() => {
              // The business becomes the starting point again, so the first step opens as
              // unchanged.
              setBegun(JSON.stringify(business))
              setStep(1)
            }}
            onSubmit={() => task.run(() => unlessFinished(saveBranch), 'Failed to create branch')}
          >
            <BranchInputs
              fields={branch}
              onChange={setBranch}
              isBusy={task.isBusy}
              proposedName={FIRST_BRANCH}
            />
          </SetupStep>
        )}
      </div>
    </Frame>
  )
}

/**
 * Here `isActive` means reached, not current: the first mark stays lit during the second step.
 */
function Step({ number, name, isActive }: { number: number; name: string; isActive: boolean }) {
  return (
    <li className={classes('flex items-center gap-2', !isActive && 'text-muted')}>
      <span
        className={classes(
          'grid size-6 place-items-center rounded-full text-xs font-semibold',
          isActive ? 'bg-accent-medium text-accent-ink' : 'bg-raised',
        )}
      >
        {number}
      </span>
      {name}
    </li>
  )
}

/** Every field that `newer` fills. */
function overlay(fields: BusinessFields, newer: Partial<Record<keyof BusinessFields, string | null>>) {
  const names = Object.keys(fields) as (keyof BusinessFields)[]
  // Null, missing and empty values in `newer` leave the typed one. With name "A" and phone "1"
  // typed, and name "B" and phone null held by the server, the result is "B" and "1". Keys that
  // the form lacks, such as an id, are dropped.
  return Object.fromEntries(names.map(name => [name, newer[name] || fields[name]])) as typeof fields
}

/** The token stays the same; only what this device knows about its user grows. */
async function noteOnUser(businessId: number, branchId: number | null): Promise<void> {
  const user = await authService.getUser()
  if (!user) return
  await authService.storeUser({
    ...user,
    business_id: businessId,
    branch_id: branchId ?? user.branch_id,
  })
}
