/**
 * Holds the paths, limits and messages for connecting AI apps, and works out what a person's
 * approval really grants. A choice is held as `Permissions`, and `permitted` cuts it down to what
 * the `can_` flags of the approval request admit.
 */
export const AI_APPS_PATH = '/api/v1/pos-mcp'
export const APPROVAL_PATH = `${AI_APPS_PATH}/oauth/approval`
export const PHOTO_PATH = `${AI_APPS_PATH}/product-image/upload`
export const MCP_PHOTO_MAX_BYTES = 6_000_000
export const PHOTO_TYPES = ['image/jpeg', 'image/png', 'image/webp']

export const INVALID_REQUEST = 'This request is invalid. Start the connection again from your AI app.'
export const INVALID_LINK = 'This upload link is invalid. Ask your AI app for a new link.'

/** What a person may allow beyond the catalogue of one branch. */
export interface Permissions {
  allow_analysis: boolean
  allow_multi_analysis: boolean
  allow_multi_manage: boolean
}

/**
 * Every name in `Permissions` needs its `can_` twin here: `permitted` picks them by that pattern
 * and does not compile if one is missing.
 */
export interface McpApprovalRequest {
  client_name: string
  /** With its port. */
  callback_host: string
  user_id: number
  business_id: number
  branch_id: number
  business_name: string
  branch_name: string
  is_super_admin: boolean
  can_allow_analysis: boolean
  can_allow_multi_analysis: boolean
  can_allow_multi_manage: boolean
}

export interface McpPhotoUpload {
  user_id: number
  product_name: string
  item_code: string
  business_name: string
  branch_name: string
}

/** Of what is wanted, that which this person may allow. */
export function permitted(
  wanted: Permissions,
  request: Pick<McpApprovalRequest, `can_${keyof Permissions}`>,
) {
  // Analysis of several branches builds on this result, so wanting it without plain analysis gives
  // neither. Managing several branches does not depend on it.
  const allow_analysis = wanted.allow_analysis && request.can_allow_analysis
  return {
    allow_analysis,
    allow_multi_analysis: allow_analysis && wanted.allow_multi_analysis && request.can_allow_multi_analysis,
    allow_multi_manage: wanted.allow_multi_manage && request.can_allow_multi_manage,
  }
}

/**
 * Ticks all or none without looking at what the person may allow; that limit comes from
 * `permitted`.
 */
export const everyPermission = (isAllowed: boolean): Permissions => ({
  allow_analysis: isAllowed,
  allow_multi_analysis: isAllowed,
  allow_multi_manage: isAllowed,
})
