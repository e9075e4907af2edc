export { createNeeds } from "./needs";
