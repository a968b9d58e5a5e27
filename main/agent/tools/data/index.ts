import { sqliteQuery } from '../../documents/sqlite.ts'
import type { ToolExecutor } from '../../toolkit/context.ts'
import { a11yAudit } from './a11yAudit.ts'
import { dbMigrate } from './dbMigrate.ts'
import { dbQuery } from './dbQuery.ts'
import { dbSeed } from './dbSeed.ts'
import { e2eRun } from './e2eRun.ts'
import { imageEdit } from './imageEdit.ts'
import { lighthouse } from './lighthouse.ts'

/** Databases, audits of pages, and pictures. */
export const dataTools: Record<string, ToolExecutor> = {
  sqlite_query: sqliteQuery,
  db_query: dbQuery,
  db_seed: dbSeed,
  db_migrate: dbMigrate,
  lighthouse,
  e2e_run: e2eRun,
  a11y_audit: a11yAudit,
  image_edit: imageEdit,
}
