export * from "../../../contract/diffParts";
