/*
 * Puts `handle` behind HTTP: gathers the body, parses it as JSON unless it is empty, and answers
 * in JSON.
 */
import { createServer } from 'node:http'
import { handle } from './routes.js'

createServer(async (request, response) => {
  let text = ''
  for await (const part of request) text += part
  const { status, body } = handle(request.method, request.url, text ? JSON.parse(text) : undefined)
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
}).listen(Number(process.env.PORT) || 4000)
