/*
 * Shows the name and role as chips and each list of the profile as chips with an input. What is
 * shown comes from the profile handed in, which may have a folder's facts laid over the user's.
 * Edits go another way: setNamed and changeList save to the user's own model, so the callbacks
 * given to changeList work on the user's own list, not on the items on screen.
 */
import type { UserDNA } from '../../../../shared/learned/userModel.ts'
import { useT } from '../../../hooks/useT.ts'
import { DnaChip, DnaChipList } from './DnaChipList.tsx'
import { DnaSection } from './DnaSection.tsx'
import { withItem, withoutItem } from './model.ts'
import { DNA_LIST_FIELDS } from './tables.ts'
import type { Model } from './useModel.ts'

/** Who the user is and what they like, fact by fact. */
export function ProfilePanel({ known, profile }: { known: Model; profile: UserDNA['profile'] }) {
  const t = useT()
  const { isOwn, setNamed, changeList } = known
  // A missing or empty name or role drops out here, so neither gets a blank chip. With only a role
  // set, the result is a single entry whose key is role, and the hint for an empty profile stays
  // away.
  const named = (['name', 'role'] as const).flatMap((key) => {
    const label = profile[key]
    return label ? [{ key, label }] : []
  })
  return (
    <DnaSection no="01" title="dna.profile" tip="dna.profile.tip" isWide>
      {named.length === 0 && profile.expertise.length === 0 && (
        <p className="hint">{t('dna.profileEmpty')}</p>
      )}
      {named.length > 0 && (
        <div className="dna-chips">
          {named.map(({ key, label }) => (
            <DnaChip
              key={key}
              label={label}
              title={t(`dna.${key}`)}
              onRemove={isOwn.named(key, label) ? () => void setNamed(key, '') : undefined}
            />
          ))}
        </div>
      )}
      <div className="dna-lists">
        {DNA_LIST_FIELDS.map(({ field, label, placeholder }) => (
          <DnaChipList
            key={field}
            label={t(label)}
            placeholder={t(placeholder)}
            items={profile[field]}
            isOwn={(item) => isOwn.item(field, item)}
            onAdd={(item) => void changeList(field, (own) => withItem(own, item) ?? own)}
            onRemove={(item) => void changeList(field, (own) => withoutItem(own, item))}
          />
        ))}
      </div>
    </DnaSection>
  )
}
