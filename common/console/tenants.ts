/**
 * Shapes for businesses, their branches and the row counts, table by table, of a deletion. A
 * branch belongs to its business through `business_id`.
 */
export interface TenantBusiness {
  id: number
  business_name: string
  branch_count?: number
  email?: string | null
}

export interface TenantBranch {
  id: number
  business_id: number
  branch_name: string
  is_main: boolean
}

/** Rows by the name of their table. */
export type RowCounts = Record<string, number>

export interface DeletePreview {
  total?: number
  tables?: RowCounts
  only_branch_of_business?: boolean
}

export interface HardDeleteResult {
  total_deleted?: number
  deleted?: RowCounts
}
