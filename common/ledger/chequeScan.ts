export const CHEQUE_SCAN_PATH = '/api/v1/customers/cheque-scan'
export const MAX_CHEQUES_PER_PHOTO = 12

/** What could not be read is empty. All are texts: a cheque's number may begin with zeros. */
export interface ReadCheque {
  bank_name: string
  cheque_number: string
  /** YYYY-MM-DD */
  cheque_date: string
  amount_lkr: string
}

export interface ScanUsage {
  input_tokens: number
  output_tokens: number
  total_tokens: number
  /** Missing where the price of the model is not known. */
  estimated_cost_usd?: number
}

export interface ChequeScanAnswer {
  /** The first cheque on the photo. */
  fields: ReadCheque
  /** All of them, where there are several. */
  cheques?: ReadCheque[]
  usage?: ScanUsage
}
