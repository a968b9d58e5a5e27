export const RewindPicker = () => null
