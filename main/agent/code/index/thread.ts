import { answerAsThread } from '../../../services/worker.ts'
import { dropIdle, JOBS } from './jobs.ts'

answerAsThread(JOBS)

// The next question starts a new one.
setInterval(() => dropIdle() && process.exit(), 60_000)
