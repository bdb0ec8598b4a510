/*
 * Runs `smsSender` against a local gateway: a message with the right key arrives unchanged, while
 * a wrong key makes the call throw with the status and leaves no text behind.
 */
import { expect, test } from 'vitest'
import { startSmsGateway } from '../../outside/smsGateway'
import { smsSender } from './smsSender'

test('a text message reaches the gateway, and a refused one is an error', async () => {
  const gateway = await startSmsGateway('right')
  await smsSender({ url: gateway.url, key: 'right' })('+94771234567', 'Your code is 123456')
  await expect(smsSender({ url: gateway.url, key: 'wrong' })('+94771234567', 'lost')).rejects.toThrow('401')
  expect(gateway.texts).toEqual([{ to: '+94771234567', text: 'Your code is 123456' }])
  gateway.close()
})
