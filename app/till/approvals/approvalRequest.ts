/** What takes a second person, in a shop that has a cashier admin. */
export type ApprovalAction = 'refund' | 'exchange' | 'edit_bill' | 'discount'

export type Approver =
  | {
      type: 'cashier'
      approver_type: 'cashier' | 'cashier_admin'
      approver_employee_id: number
      approver_name: string
      approved_by_card?: true
    }
  | { type: 'owner_admin'; approver_type: 'owner_admin'; approver_name: string }

export interface ApprovalRequest {
  /** Tells a request from the one that it has replaced. */
  number: number
  action: ApprovalAction
  approve(approver: Approver): void
}
