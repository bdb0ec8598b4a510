/** What an entry said of its money before somebody changed that. The server writes it. */
export interface KeepsFirstSum {
  first_sum?: {
    amount?: number
    payment_method?: string | null
    /** The last change of it. */
    changed_at?: string
    changed_by_name?: string
  }
}
