/*
 * Offers one chip for each well-known local server and hands the chosen address to the parent,
 * which does the connecting.
 */
import { useTranslation } from "../../../i18n";
import { ChipButton } from "../../../kit";
import styles from "./LocalServerQuickConnect.module.css";

/**
 * The ports are fixed here. A server that listens elsewhere is reached through the port field
 * instead.
 */
const LOCAL_SERVER_PRESETS = [
  { id: "ollama", label: "Ollama", port: 11434 },
  { id: "lmstudio", label: "LM Studio", port: 1234 },
  { id: "vllm", label: "vLLM", port: 8000 },
  { id: "llamacpp", label: "llama.cpp", port: 9931 },
  { id: "localai", label: "LocalAI", port: 8080 },
];

interface LocalServerQuickConnectProps {
  currentEndpoint: string;
  onSelect: (endpoint: string) => void;
}

export function LocalServerQuickConnect({ currentEndpoint, onSelect }: LocalServerQuickConnectProps) {
  const { t } = useTranslation();
  return (
    <fieldset className={styles.presets}>
      <legend className={styles.label}>{t("settings:models.provider.label.quickConnect")}</legend>
      {LOCAL_SERVER_PRESETS.map(({ id, label, port }) => {
        const endpoint = `http://localhost:${port}`;
        return (
          <ChipButton key={id} aria-pressed={currentEndpoint === endpoint} onClick={() => onSelect(endpoint)}>
            {label} <span className={styles.number}>:{port}</span>
          </ChipButton>
        );
      })}
    </fieldset>
  );
}
