/*
 * Shows the dialog in which a model is chosen from the list or typed by hand, with the reasoning
 * level between the two. The parts pass each other nothing: they meet in the app store, and both
 * ways of choosing end in chooseModel, which also closes the dialog.
 */
import './texts.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Button } from '../ui/Button.tsx'
import { TextInput } from '../ui/inputs.tsx'
import { Modal } from '../ui/Modal.tsx'
import { chooseModel } from './choose.ts'
import { ModelList } from './ModelList.tsx'
import { ReasoningSection } from './ReasoningSection.tsx'

/** Who answers from now on, and how hard they think. */
export function ModelPicker() {
  const t = useT()
  return (
    <Modal open onClose={close} title={t('mp.title')} width={600}>
      <div className="model-picker">
        <ModelList />
        <ReasoningSection />
        <OwnModel />
      </div>
    </Modal>
  )
}

/**
 * Reads the store when called and so needs no hook; the dialog gets the same function at each
 * render.
 */
const close = () => useAppStore.getState().setModelPicker(false)

/** For a server that lists nothing. */
function OwnModel() {
  const t = useT()
  const typed = useAppStore((s) => s.ownModel)
  const model = typed.trim()
  return (
    <form
      className="model-own"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // Spaces around the name are dropped, and a blank field chooses nothing.
        if (model) chooseModel({ provider: 'custom', model })
      }}
    >
      <label className="micro-label" htmlFor="own-model">
        {t('mp.custom')}
      </label>
      <TextInput
        id="own-model"
        className="mono"
        dir="ltr"
        spellCheck={false}
        placeholder={t('mp.customPh')}
        value={typed}
        onChange={(event) => useAppStore.setState({ ownModel: event.target.value })}
      />
      <Button type="submit" variant="primary" disabled={!model}>
        {t('misc.save')}
      </Button>
    </form>
  )
}
