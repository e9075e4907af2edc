export * from "../../../contract/diffTexts";
