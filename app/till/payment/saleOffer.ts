/** What is known of the sale that was just paid. */
export interface SaleOffer {
  /** Missing while the bill is still being saved. */
  commitId?: string
}
