export { ControlsGallery as default } from '@/workbench/ControlsGallery';
