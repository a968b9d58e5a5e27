/** To be said while a run is at work: the engine reads most of its settings when one begins. */
export const FROM_NEXT_RUN = {
  en: 'Holds from the next run on; danger gate and hosts at once.',
  ar: 'يسري من التشغيل التالي؛ أما بوابة الخطر والمضيفات ففوراً.',
}
