/*
 * Shows a trash button that calls deleteProvider at once for an empty provider and otherwise opens
 * a dialog first. The one piece of local state is whether that dialog is open. Cancelling resets
 * it. Confirming doesn't, so the dialog stays up until this component is unmounted.
 */
import { useState } from "react";
import type { ModelProvider } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import { Button, ConfirmModal, IconButton, TrashIcon } from "../../../kit";
import { deleteProvider } from "../providerActions";

/** Deletes a provider. Unless it's empty, the user is asked first, because a key can't be restored. */
export function DeleteProvider({ provider }: { provider: ModelProvider }) {
  const { t } = useTranslation();
  const [isAsked, setIsAsked] = useState(false);
  const { id, name, apiKey, apiEndpoint, models } = provider;
  // The name doesn't count: a provider that has been given a name and nothing else is deleted
  // without a question. A key or address made up of spaces counts as blank, while a single model
  // is enough to make the dialog appear.
  const isEmpty = !apiKey.trim() && !apiEndpoint.trim() && models.length === 0;
  return (
    <>
      <IconButton
        icon={TrashIcon}
        iconSize={14}
        label={t("settings:models.provider.button.deleteProvider")}
        onClick={() => (isEmpty ? deleteProvider(id) : setIsAsked(true))}
      />
      {isAsked && (
        <ConfirmModal
          tone="danger"
          title={t("settings:models.provider.confirmDelete.title", { name })}
          onCancel={() => setIsAsked(false)}
          actions={
            <>
              <Button autoFocus onClick={() => setIsAsked(false)}>
                {t("common:buttons.cancel")}
              </Button>
              <Button variant="danger" onClick={() => deleteProvider(id)}>
                {t("settings:models.provider.button.deleteProvider")}
              </Button>
            </>
          }
        >
          {t("settings:models.provider.confirmDelete.body")}
        </ConfirmModal>
      )}
    </>
  );
}
