import { readConfig } from './config'
import { openDatabase } from './database/openDatabase'
import { createServer } from './http'
import { smsSender } from './messages'

const config = readConfig()
const database = await openDatabase(config)
const app = await createServer({ config, database, sendSms: smsSender(config.smsGateway) })
await app.listen({ port: config.port, host: config.host })
