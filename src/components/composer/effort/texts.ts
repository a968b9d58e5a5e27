/*
 * Importing this is enough to add the model picker's texts to the dictionary.
 */
import { addTexts } from '../../../i18n/dictionary.ts'
import modelPicker from '../../../i18n/tables/modelPicker.json'

addTexts(modelPicker)
