/*
 * Turns the failures of voice input into sentences for the user, in English and Arabic. There are
 * two separate ways in: one takes the code of a failed transcription, the other the name of the
 * error that the browser gave for the microphone. Both end in a general sentence that quotes what
 * they do not recognise, so each input yields some text.
 */
import type { Text } from '../../i18n/dictionary.ts'

/**
 * The keys are matched exactly, including case. A code without an entry here is shown to the user
 * as it came.
 */
const TEXTS: Readonly<Record<string, Text>> = {
  EMPTY_AUDIO: { en: 'Recording was empty — try again.', ar: 'التسجيل فارغ — حاول مرة أخرى.' },
  NO_PROVIDER: {
    en: 'No active provider. Pick a model in Settings, or a voice provider in Settings → Voice.',
    ar: 'لا يوجد مزوّد نشط. اختر نموذجًا من الإعدادات أو مزوّد صوت من الإعدادات ← الصوت.',
  },
  NO_API_KEY: {
    en: 'Add an API key for the transcription provider (Settings → Providers or Settings → Voice).',
    ar: 'أضف مفتاح API لمزوّد التفريغ النصي (الإعدادات ← المزوّدون أو الإعدادات ← الصوت).',
  },
  NO_TRANSCRIPTION_ENDPOINT: {
    en: 'The active provider has no speech-to-text route. Voice works today with OpenAI-compatible providers (OpenAI, Groq, OpenRouter, Moonshot, Mistral, Qwen) and Z.AI/GLM — pick one in Settings → Voice.',
    ar: 'المزوّد النشط لا يدعم تحويل الصوت إلى نص. الصوت مدعوم اليوم مع المزوّدات المتوافقة مع OpenAI (OpenAI وGroq وOpenRouter وMoonshot وMistral وQwen) ومع Z.AI/GLM — اختر واحداً من الإعدادات ← الصوت.',
  },
  VOICE_DISABLED: {
    en: 'Voice input is disabled in Settings → Voice.',
    ar: 'الإدخال الصوتي معطّل من الإعدادات ← الصوت.',
  },
  VOICE_FORMAT: {
    en: 'The chosen voice provider (GLM-ASR) only accepts WAV or MP3 — re-record with the mic button (it records WAV now) or switch the voice provider.',
    ar: 'مزوّد التفريغ المختار (GLM-ASR) يقبل صيغ WAV أو MP3 فقط — أعد التسجيل بزر الميكروفون (يسجّل WAV الآن) أو بدّل مزوّد الصوت.',
  },
  EMPTY_TRANSCRIPT: { en: 'No speech detected in the recording.', ar: 'لم يُكتشف كلام في التسجيل.' },
  TIMEOUT: {
    en: 'Transcription timed out — the audio may be too long.',
    ar: 'انتهت مهلة التفريغ النصي — قد يكون التسجيل طويلًا.',
  },
  NO_FETCH_RUNTIME: {
    en: 'Transcription runtime unavailable in this build.',
    ar: 'محرك التفريغ غير متاح في هذا البناء.',
  },
}

/** Why a recording has not become a text. Any other code is a sentence of the provider. */
export function voiceFailure(code: string): Text {
  // Own keys only: a plain index would also find inherited names such as "constructor" and return
  // something that is no text.
  if (Object.hasOwn(TEXTS, code)) return TEXTS[code] as Text
  // Without this, an empty code would leave a pair of empty brackets.
  if (!code) return { en: 'Voice input failed.', ar: 'فشل الإدخال الصوتي.' }
  // The two escapes are Unicode's first strong isolate and its end. They keep a code in Latin
  // letters from disturbing the order of the Arabic sentence around it.
  return { en: `Voice input failed (${code})`, ar: `فشل الصوت (\u2068${code}\u2069)` }
}

/**
 * The names are those of a `DOMException`, as `getUserMedia` rejects with.
 */
const DENIED = new Set(['NotAllowedError', 'SecurityError'])
/** The last when the chosen microphone is gone. */
const MISSING = new Set(['NotFoundError', 'OverconstrainedError'])

/** Why the microphone could not be used, by the name of the browser's error. */
export function microphoneFailure(name = ''): Text {
  if (DENIED.has(name))
    return {
      en: 'Microphone access was denied. Allow VAVEDI in your OS settings (Windows: Settings → Privacy → Microphone; macOS: System Settings → Privacy & Security → Microphone), then retry.',
      ar: 'رُفض الوصول إلى الميكروفون. اسمح لـ VAVEDI من إعدادات النظام (ويندوز: الإعدادات ← الخصوصية ← الميكروفون؛ ماك: إعدادات النظام ← الخصوصية والأمان ← الميكروفون) ثم أعد المحاولة.',
    }
  // A dictionary key instead of a pair of sentences, so whoever shows a `Text` has to handle both
  // forms.
  if (MISSING.has(name)) return 'chat.voice.noDevice'
  // An empty name stays an empty string, which leaves out the brackets; "NotReadableError" gives
  // "Microphone could not start (NotReadableError)."
  const which = name && ` (${name})`
  return { en: `Microphone could not start${which}.`, ar: `تعذّر بدء الميكروفون${which}.` }
}
