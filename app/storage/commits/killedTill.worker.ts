import { commitLocalSale, type LocalSale } from './sale'

/** For tests: a till that can be killed in the middle of a sale. */
addEventListener('message', (event: MessageEvent<LocalSale>) => {
  postMessage('committing')
  void commitLocalSale(event.data).then(() => postMessage('committed'))
})
