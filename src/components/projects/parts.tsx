/*
 * Holds what the project dialogs share: a modal that doesn't close while work is running, a folder
 * field with a browse button, and an alert for failures. The values and the busy flag stay with
 * the dialog that uses them and come in as props.
 */
import type { ComponentProps, ReactNode } from 'react'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { bridgeCall } from '../../store/bridge.ts'
import { Button } from '../ui/Button.tsx'
import { FolderField } from '../ui/FolderField.tsx'
import { Modal } from '../ui/Modal.tsx'

/** Above the onboarding, which opens these dialogs too. */
const ABOVE_ONBOARDING = 82

type ProjectDialogProps = Omit<ComponentProps<typeof Modal>, 'open' | 'z'> & {
  /** While it works, it stays. */
  busy: boolean
}

export function ProjectDialog({ busy, onClose, ...dialog }: ProjectDialogProps) {
  // Outside the onboarding no z is passed at all, which leaves the layer to Modal.
  const isOnboarding = useAppStore((s) => s.onboardingOpen)
  return (
    <Modal
      open
      {...dialog}
      {...(isOnboarding && { z: ABOVE_ONBOARDING })}
      onClose={() => {
        // Drops each request to close that Modal makes while busy, Escape among them, so running
        // work keeps its dialog.
        if (!busy) onClose()
      }}
    />
  )
}

type PlaceFieldProps = Pick<ComponentProps<typeof FolderField>, 'label' | 'value' | 'onChange' | 'disabled'>

/** The folder that something new comes into: typed, or looked for. */
export function PlaceField(field: PlaceFieldProps) {
  const t = useT()
  const browse = async () => {
    const folder = await bridgeCall('openFolderDialog')
    // An empty answer leaves the typed path as it was.
    if (folder) field.onChange(folder)
  }
  return (
    <FolderField placeholder="~/projects" {...field}>
      <Button disabled={field.disabled} onClick={() => void browse()}>
        {t('np.browse')}
      </Button>
    </FolderField>
  )
}

/** Why it did not work. */
export const Failure = ({ children }: { children: ReactNode }) => (
  <div className="project-failure" role="alert">
    {children}
  </div>
)
