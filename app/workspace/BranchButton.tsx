/*
 * Shows where the signed-in person works, beginning with the branch name the session already
 * carries. Two separate requests then bring the business name and the current branch name, and a
 * failed one leaves standing what was shown before.
 */
import { useEffect, useState } from 'react'
import { businessBranchService } from '../auth/businesses'
import type { SessionUser } from '../auth/types'
import { Icon } from '../ui/Icon'
import { shop } from '../ui/icons'

/** Where the signed-in person works. */
export function BranchButton({ user }: { user: SessionUser }) {
  const [business, setBusiness] = useState('')
  const [branch, setBranch] = useState(user.branch_name ?? '')
  const { business_id, branch_id } = user

  useEffect(() => {
    if (!business_id || !branch_id) return
    // Cleared when the ids change or the component goes, so that a slow answer for the old branch
    // can't overwrite the name of the new one.
    let isCurrent = true
    void businessBranchService.getBusiness(business_id).then(answer => {
      if (isCurrent && answer.success) setBusiness(answer.data.business_name)
    })
    void businessBranchService.getBranch(branch_id).then(answer => {
      if (isCurrent && answer.success) setBranch(answer.data.branch_name ?? '')
    })
    return () => {
      isCurrent = false
    }
  }, [business_id, branch_id])

  return (
    <div className="workspace-header__branch" data-page-heading>
      <Icon of={shop} />
      <b>{branch || `Branch ${branch_id}`}</b>
      <span>{business}</span>
    </div>
  )
}
