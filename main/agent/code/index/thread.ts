import { answerAsThread } from '../../../services/worker.ts'
import { JOBS } from './jobs.ts'

answerAsThread(JOBS)
