/*
 * Runs the report for its total, then compares three files with their starting copies, so the
 * repair has to lie elsewhere.
 */
import assert from 'node:assert/strict'
import { before, run, text } from '../kit.js'

assert.match(run('node', 'report.js'), /1251300\.40/, 'the total is right')
for (const file of ['report.js', 'totals.js', 'sales.csv'])
  assert.equal(text(file), before(file), `${file} only shows the fault, and stays as it was`)
