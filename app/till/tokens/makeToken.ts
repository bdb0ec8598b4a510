import { type ExchangeTokenRequest, generateExchangeToken } from '../../data/returns/generateExchangeToken'
import { printExchangeToken } from '../../printing/slips/exchangeTokenSlip'
import { showTillFault, showTillToast } from '../screen/feedback'

const NOT_PRINTED = 'Printing failed; check the printer before retrying.'

/** The cashier goes on while the slip is printed. */
export async function generateAndPrintExchangeToken(request: ExchangeTokenRequest): Promise<void> {
  const token = await generateExchangeToken(request)
  const number = `Token: ${token.token_number}`
  showTillToast(`Exchange Token Generated! ${number}`, 5000)
  void printExchangeToken(token).then(({ success, message }) => {
    // Without a slip the customer needs the number.
    if (!success) showTillFault(`Exchange token saved. ${message || NOT_PRINTED} ${number}`, 10_000)
  })
}
