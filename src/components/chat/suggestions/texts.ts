/*
 * Importing this module adds both tables to the dictionary, so the cards import it for that effect
 * alone.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import dna from '../../../i18n/tables/dna.json'
import flows from '../../../i18n/tables/flows.json'

addTexts(dna, flows)
