import { useEffect, useState } from 'react'
import { businessBranchService } from '../auth/businesses'
import { useAuth } from '../auth/session'
import { Button } from '../ui/Button'

/** Where a signed-in person starts. */
export function Dashboard() {
  const { user, logout } = useAuth()
  const [business, setBusiness] = useState('')
  const [branch, setBranch] = useState(user?.branch_name ?? '')
  const { business_id = null, branch_id = null } = user ?? {}

  useEffect(() => {
    if (!business_id || !branch_id) return
    let isCurrent = true
    Promise.all([
      businessBranchService.getBusiness(business_id),
      businessBranchService.getBranch(branch_id),
    ]).then(([ofBusiness, ofBranch]) => {
      if (!isCurrent) return
      if (ofBusiness.success) setBusiness(ofBusiness.data.business_name ?? '')
      if (ofBranch.success) setBranch(ofBranch.data.branch_name ?? '')
    })
    return () => {
      isCurrent = false
    }
  }, [business_id, branch_id])

  return (
    <main className="mx-auto grid max-w-160 gap-6 p-6">
      <header className="flex items-center justify-between gap-4">
        <div className="min-w-0">
          <h1 className="truncate font-semibold text-xl">{branch}</h1>
          <p className="truncate text-muted">{business}</p>
        </div>
        <Button variant="ghost" onClick={() => void logout()}>
          Sign out
        </Button>
      </header>
      <p className="text-muted">Signed in as {user?.full_name || user?.username}</p>
    </main>
  )
}
