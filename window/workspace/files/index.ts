export {
  type AddressInput,
  classifyAddressInput,
  defaultSchemeForHost,
  isLoopbackHost,
} from "./addresses/classifyAddressInput";
export * from "./codeReferences/codeReferences";
export { setPendingRevealLine, takePendingRevealLine } from "./codeReferences/pendingRevealLines";
export * from "./fileKinds/fileKinds";
export * from "./paths/relativePaths";
export * as fileSystemService from "./service/fileSystemService";
export { openFolderDialog, pathSep, platform, readFileContent } from "./service/fileSystemService";
