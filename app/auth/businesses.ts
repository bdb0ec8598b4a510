import type { Branch, BranchAccessUser, Business, InvitedUser, Outcome, SessionUser } from './types'

const notBuilt = (): never => {
  throw new Error('not built yet')
}

export function isPlatformOwner(user: Pick<SessionUser, 'is_platform_owner'> | null | undefined): boolean {
  return user?.is_platform_owner === true
}

/** Also asks the server when the stored user says no. Only shows or hides screens; the server decides. */
export async function resolvePlatformOwner(_options?: {
  refreshFromServer?: boolean
  expectedUserId?: number | null
}): Promise<boolean> {
  throw new Error('not built yet')
}

export const businessBranchService = {
  getBusinesses: (): Promise<{ success: true; businesses: Business[] }> => notBuilt(),
  getBranches: (_businessId: number): Promise<Outcome<{ branches: Branch[] }>> => notBuilt(),
  getBusiness: (_businessId: number): Promise<Outcome<{ data: Business }>> => notBuilt(),
  getBranch: (_branchId: number, _options?: { full?: boolean }): Promise<Outcome<{ data: Branch }>> =>
    notBuilt(),
  createBusiness: (
    _fields: Partial<Business> & { onboarding?: boolean },
  ): Promise<
    Outcome<{ message: string; data: Business | null; branch_id: number | null; resumed: boolean }>
  > => notBuilt(),
  updateBusiness: (
    _businessId: number,
    _fields: Partial<Business>,
  ): Promise<Outcome<{ message: string; data: Business | null }>> => notBuilt(),
  createBranch: (
    _businessId: number,
    _fields: Partial<Branch>,
  ): Promise<Outcome<{ message: string; data: Branch | null }>> => notBuilt(),
  updateBranch: (
    _branchId: number,
    _fields: Partial<Branch>,
  ): Promise<Outcome<{ message: string; data: Branch | null }>> => notBuilt(),
  deleteBranch: (_branchId: number): Promise<Outcome<{ message: string }>> => notBuilt(),
  getBranchAccess: (
    _branchId: number,
  ): Promise<
    Outcome<{ branch_id: number; business_id: number; branch_name: string; users: BranchAccessUser[] }>
  > => notBuilt(),
  updateBranchAccess: (
    _branchId: number,
    _userIds: number[],
  ): Promise<Outcome<{ message: string; updated: unknown }>> => notBuilt(),
  inviteBranchAccess: (
    _branchId: number,
    _query: string,
    _role?: string,
  ): Promise<Outcome<{ message: string; action: unknown; user: InvitedUser | null }>> => notBuilt(),
  ensureRemoteData: (): Promise<boolean> => notBuilt(),
  syncBusinessesAndBranchesFromApi: (): Promise<boolean> => notBuilt(),
  refreshCacheInBackground: (): void => notBuilt(),
}
