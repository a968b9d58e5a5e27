import type { Text } from '../../../../i18n/dictionary.ts'
import { microphoneFailure, voiceFailure } from '../../../../lib/voice/errors.ts'

/** As the composer has them, but from here: what is to be changed stands above. */
const TEXTS: Readonly<Record<string, Text>> = {
  EMPTY_AUDIO: voiceFailure('EMPTY_AUDIO'),
  EMPTY_TRANSCRIPT: voiceFailure('EMPTY_TRANSCRIPT'),
  NOT_ALLOWED: microphoneFailure('NotAllowedError'),
  NO_DEVICE: microphoneFailure('NotFoundError'),
  NO_MIC: {
    en: 'No microphone found, or access was denied.',
    ar: 'لم يُعثر على ميكروفون، أو رُفض الوصول إليه.',
  },
  NO_PROVIDER: {
    en: 'No active provider — pick a model first.',
    ar: 'لا يوجد مزوّد نشط — اختر نموذجاً أولاً.',
  },
  NO_API_KEY: {
    en: 'Add an API key for the transcription provider.',
    ar: 'أضف مفتاح API لمزوّد التفريغ النصي.',
  },
  NO_TRANSCRIPTION_ENDPOINT: {
    en: 'The active provider has no speech-to-text route. Voice works today with OpenAI-compatible providers (OpenAI, Groq, OpenRouter, Moonshot, Mistral, Qwen) and Z.AI/GLM — pick one above.',
    ar: 'المزوّد النشط لا يدعم تحويل الصوت إلى نص. الصوت مدعوم اليوم مع المزوّدات المتوافقة مع OpenAI (OpenAI وGroq وOpenRouter وMoonshot وMistral وQwen) ومع Z.AI/GLM — اختر واحداً أعلاه.',
  },
  VOICE_DISABLED: {
    en: 'Voice input is disabled (provider = Off).',
    ar: 'الإدخال الصوتي معطّل (المزوّد = إيقاف).',
  },
  VOICE_FORMAT: {
    en: 'The chosen voice provider (GLM-ASR) only accepts WAV or MP3 — re-record (it records WAV now) or switch the provider.',
    ar: 'مزوّد التفريغ المختار (GLM-ASR) يقبل صيغ WAV أو MP3 فقط — أعد التسجيل (يسجّل WAV الآن) أو بدّل المزوّد.',
  },
  TIMEOUT: { en: 'Transcription timed out.', ar: 'انتهت مهلة التفريغ النصي.' },
}

/** Any other code is a sentence of the provider. */
export const testFailure = (code: string): Text => TEXTS[code] ?? code

const CODES: Readonly<Record<string, string>> = {
  NotAllowedError: 'NOT_ALLOWED',
  SecurityError: 'NOT_ALLOWED',
  NotFoundError: 'NO_DEVICE',
  // The chosen one is gone.
  OverconstrainedError: 'NO_DEVICE',
}

/** Why the microphone could not be used, by the name of the browser's error. */
export const microphoneCode = (name = ''): string => CODES[name] ?? 'NO_MIC'
