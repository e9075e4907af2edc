/*
 * Supplies the styled parts of a dialog: ModalPortal renders the overlay as its root, and the
 * dialog role sits on the content.
 */
import styles from "./ModalElements.module.css";
import { styledElement } from "./styledElement";

export const ModalOverlay = styledElement("div", styles.overlay);
export const ModalContent = styledElement("div", styles.content, { role: "dialog", "aria-modal": true });
export const ModalTitle = styledElement("h2", styles.title);
export const ModalButtons = styledElement("div", styles.buttons);
