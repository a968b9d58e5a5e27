/*
 * Adds the picker's texts to the dictionary when first imported.
 */
import { addTexts } from '../../i18n/dictionary.ts'
import models from '../../i18n/tables/modelPicker.json'

addTexts(models)
