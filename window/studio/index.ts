export { ProjectLanding } from "./landing/ProjectLanding";
