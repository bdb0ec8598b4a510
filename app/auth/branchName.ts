import { businessBranchService } from './businesses'

/** For receipts. Empty when the branch is unknown: a missing name never holds up a sale. */
export async function fetchBranchName(branchId: number | string | null | undefined): Promise<string> {
  if (!branchId) return ''
  try {
    const answer = await businessBranchService.getBranch(Number(branchId))
    return (answer.success && answer.data.branch_name) || ''
  } catch (error) {
    console.error('Error fetching branch name:', error)
    return ''
  }
}
